import type { JsonObject } from '../../common/json_values.ts';
import { asObject, textForm } from '../../common/json_values.ts';
import { parseTime } from '../library/library_models.ts';

/** Why and until when the service translates nothing for an account. */
export interface TranslationRestriction {
  readonly id: string;
  readonly reason: string;
  readonly resumeAt: Date | undefined;
}

export function readTranslationRestriction(json: JsonObject): TranslationRestriction {
  return {
    id: textForm(json['id'] ?? json['restriction_id']),
    reason: textForm(json['reason']),
    resumeAt: parseTime(json['resume_at']),
  };
}

/** The service's word that translation is paused, with what the reader can do about it. */
export class TranslationPause {
  constructor(
    readonly restriction: TranslationRestriction,
    readonly serverTime: Date | undefined,
    readonly appealAllowed: boolean,
  ) {}

  static fromJson(json: JsonObject): TranslationPause {
    return new TranslationPause(
      readTranslationRestriction(asObject(json['restriction']) ?? json),
      parseTime(json['server_time']),
      json['appeal_allowed'] === true,
    );
  }

  /** Measured by the service's clock: the device's may be wrong. */
  get expired(): boolean {
    const { resumeAt } = this.restriction;
    return resumeAt !== undefined && this.serverTime !== undefined && resumeAt <= this.serverTime;
  }

  localizedMessage(english: boolean): string {
    const { resumeAt } = this.restriction;
    if (this.expired) return english ? 'Translation is available again. Try again.' : '翻译服务已恢复，请重新尝试';
    if (!resumeAt) return english ? 'Translation was paused due to unusual usage.' : '翻译用量异常，暂停翻译服务';
    const time = policyDate(resumeAt);
    return english
      ? `Translation was paused due to unusual usage. It will resume after ${time} (China Standard Time).`
      : `翻译用量异常，在 ${time} 之后恢复（北京时间）`;
  }
}

/** A time as the service's rules state it, in China Standard Time: "2026-03-07 08:05". */
export function policyDate(time: Date): string {
  return new Date(time.getTime() + 8 * 3_600_000).toISOString().slice(0, 16).replace('T', ' ');
}
