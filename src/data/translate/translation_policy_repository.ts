import { asInt, asObject, type JsonObject, objectsOf } from '../../common/json_values.ts';
import { ApiException, UnreadableReply } from '../api/api_exception.ts';
import type { HttpClient } from '../api/http_client.ts';
import { parseTime } from '../library/library_models.ts';
import { type ServiceCallOptions, ServiceClient } from '../session/service_client.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { SessionScope } from '../session/session_scope.ts';
import { readTranslationAppeal, type TranslationAppeal } from './translation_appeal.ts';
import { readTranslationRestriction, type TranslationRestriction } from './translation_pause.ts';

export interface TranslationPolicyStatus {
  readonly paused: boolean;
  readonly restriction: TranslationRestriction | undefined;
  readonly serverTime: Date | undefined;
}

export interface AppealPage {
  readonly items: readonly TranslationAppeal[];
  readonly total: number;
}

export type ContactType = 'email' | 'phone' | 'other';

export interface AppealDraft {
  readonly restrictionId: string;
  readonly content: string;
  readonly contact: string;
  readonly contactType: ContactType;
}

export interface KeyedWrite {
  readonly scope: SessionScope;
  readonly idempotencyKey: string;
}

/** Asks whether translation is paused for the account, and carries its appeals. */
export class HttpTranslationPolicyRepository {
  private readonly _service: ServiceClient;
  private _disposed = false;

  constructor(session: SessionManager, client?: HttpClient) {
    this._service = new ServiceClient(session, client);
  }

  async status(scope: SessionScope): Promise<TranslationPolicyStatus> {
    const data = await this._call('GET', ['status'], { scope });
    const restriction = asObject(data['restriction']);
    return {
      paused: data['paused'] === true,
      restriction: restriction && readTranslationRestriction(restriction),
      serverTime: parseTime(data['server_time']),
    };
  }

  async appeals(scope: SessionScope, page = 1): Promise<AppealPage> {
    const { items, total } = await this._call('GET', ['appeals'], { scope, query: { page, size: 20 } });
    return { items: objectsOf(items).map(readTranslationAppeal), total: asInt(total) };
  }

  async appeal(id: string, scope: SessionScope): Promise<TranslationAppeal> {
    return readTranslationAppeal(await this._call('GET', ['appeals', id], { scope }));
  }

  submit({ restrictionId, content, contact, contactType }: AppealDraft, write: KeyedWrite): Promise<TranslationAppeal> {
    const body = { restriction_id: restrictionId, content, ...(contact && { contact, contact_type: contactType }) };
    return this._write([], body, write);
  }

  supplement(id: string, content: string, write: KeyedWrite): Promise<TranslationAppeal> {
    return this._write([id, 'messages'], { content }, write);
  }

  withdraw(id: string, version: number, write: KeyedWrite): Promise<TranslationAppeal> {
    return this._write([id, 'withdraw'], { version }, write);
  }

  dispose(): void {
    this._disposed = true;
    this._service.dispose();
  }

  private async _write(path: readonly string[], body: object, write: KeyedWrite): Promise<TranslationAppeal> {
    return readTranslationAppeal(await this._call('POST', ['appeals', ...path], { ...write, body }));
  }

  private async _call(
    method: 'GET' | 'POST',
    path: readonly string[],
    options: ServiceCallOptions & { readonly scope: SessionScope },
  ): Promise<JsonObject> {
    if (this._disposed) throw new ApiException(503, '申诉服务不可用');
    const data = await this._service
      .call(method, ['translation', ...path], { ...options, refusal: '请求失败，请重试' })
      .then(asObject, (error: unknown) => {
        options.scope.check(this._service.session);
        if (!(error instanceof UnreadableReply)) throw error;
      });
    if (!data) throw new ApiException(502, '服务响应异常，请重试');
    return data;
  }
}
