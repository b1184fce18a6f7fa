import { serviceCode } from '../../src/data/api/service_code.ts';
import type { LocalService, ServiceCall } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';

const base = '/api/app/v1/translation';

interface Restriction {
  readonly id: string;
  readonly reason: string;
  readonly resume_at: string;
}

interface Appeal {
  readonly id: string;
  readonly restriction_id: string;
  readonly content: string;
  readonly contact?: string;
  readonly created_at: string;
  readonly messages: { readonly role: string; readonly content: string; readonly created_at: string }[];
  version: number;
  status: string;
}

const now = () => new Date().toISOString();
const isOngoing = ({ status }: Appeal) => status === 'pending' || status === 'in_review';
const restrictions = ({ state }: LocalService) => state.area<Record<string, Restriction>>('restrictions', () => ({}));

/** An account's appeals, the newest first. Nobody reviews them here; a test may change them in place. */
export function appealsOf({ state }: LocalService, userId: string): Appeal[] {
  return (state.area<Record<string, Appeal[]>>('appeals', () => ({}))[userId] ??= []);
}

/** Gives the id of the restriction; one that is in force stays as it is. */
export function pauseTranslation(service: LocalService, userId: string, milliseconds: number): string {
  const restriction = restrictionOf(service, userId) ?? {
    id: service.state.nextId(),
    reason: '本机服务的示例暂停',
    resume_at: new Date(Date.now() + milliseconds).toISOString(),
  };
  restrictions(service)[userId] = restriction;
  return restriction.id;
}

export function refusalWhilePaused(service: LocalService, userId: string): Response | undefined {
  const restriction = restrictionOf(service, userId);
  const data = { restriction, server_time: now(), appeal_allowed: true };
  return restriction && failed(429, serviceCode.translationPaused, '翻译服务已暂停', { data });
}

function restrictionOf(service: LocalService, userId: string): Restriction | undefined {
  const restriction = restrictions(service)[userId];
  return restriction && restriction.resume_at > now() ? restriction : undefined;
}

/** Whether translation is paused for an account, and its appeals against that. */
export function addTranslationAppeals(service: LocalService): void {
  const { accounts } = service;
  const withAppeal = (handle: (appeal: Appeal, call: ServiceCall) => Response | Promise<Response>) =>
    accounts.only((call, userId) => {
      const appeal = appealsOf(service, userId).find(({ id }) => id === call.params['id']);
      return appeal ? handle(appeal, call) : failed(404, 404, '申诉不存在');
    });

  service.on(
    'GET',
    `${base}/status`,
    accounts.only((_, userId) => {
      const restriction = restrictionOf(service, userId);
      return succeeded({ paused: restriction !== undefined, restriction, server_time: now() });
    }),
  );

  service.on(
    'GET',
    `${base}/appeals`,
    accounts.only(({ url: { searchParams: query } }, userId) => {
      const [page, size] = [Number(query.get('page') ?? 1), Number(query.get('size') ?? 20)];
      const all = appealsOf(service, userId);
      return succeeded({ items: all.slice((page - 1) * size, page * size), total: all.length });
    }),
  );

  service.on('GET', `${base}/appeals/:id`, withAppeal(succeeded));

  service.on(
    'POST',
    `${base}/appeals`,
    accounts.only(async ({ request }, userId) => {
      const sent = (await request.json()) as Pick<Appeal, 'restriction_id' | 'content' | 'contact'>;
      const all = appealsOf(service, userId);
      if (sent.restriction_id !== restrictionOf(service, userId)?.id)
        return failed(400, serviceCode.invalidRequest, '该次暂停已结束');
      if (all.some((other) => other.restriction_id === sent.restriction_id && isOngoing(other))) {
        return failed(409, 409, '已有进行中的申诉');
      }
      all.unshift({
        ...sent,
        id: service.state.nextId(),
        version: 1,
        status: 'pending',
        created_at: now(),
        messages: [],
      });
      return succeeded(all[0]);
    }),
  );

  service.on(
    'POST',
    `${base}/appeals/:id/messages`,
    withAppeal(async (appeal, { request }) => {
      const { content } = (await request.json()) as { content: string };
      if (!isOngoing(appeal)) return failed(409, 409, '申诉状态已更新');
      appeal.messages.push({ role: 'user', content, created_at: now() });
      appeal.version++;
      return succeeded(appeal);
    }),
  );

  service.on(
    'POST',
    `${base}/appeals/:id/withdraw`,
    withAppeal(async (appeal, { request }) => {
      const { version } = (await request.json()) as { version: number };
      if (!isOngoing(appeal) || version !== appeal.version) return failed(409, 409, '申诉状态已更新');
      appeal.status = 'withdrawn';
      appeal.version++;
      return succeeded(appeal);
    }),
  );
}
