/*
 * Reads a reader's appeal and its messages from the service's JSON into typed values, with
 * defaults for what is missing.
 */
import { asInt, type JsonObject, objectsOf, textForm } from '../../common/json_values.ts';
import { parseTime } from '../library/library_models.ts';

export interface AppealMessage {
  /** "admin" for the service's replies. */
  readonly role: string;
  readonly content: string;
  /**
   * `undefined` when the service's time could not be read.
   */
  readonly createdAt: Date | undefined;
}

/** A reader's request to have a pause of translation reviewed. */
export interface TranslationAppeal {
  readonly id: string;
  readonly restrictionId: string;
  readonly version: number;
  readonly status: string;
  /** It can still be added to, or withdrawn. */
  readonly ongoing: boolean;
  readonly content: string;
  readonly contact: string;
  readonly reply: string;
  readonly createdAt: Date | undefined;
  readonly messages: readonly AppealMessage[];
}

export function readTranslationAppeal(json: JsonObject): TranslationAppeal {
  // A missing or null status counts as pending, which also makes the appeal `ongoing`.
  const status = textForm(json['status'] ?? 'pending');
  // A status other than the two named below, including one this code doesn't know, makes the
  // appeal not ongoing. A message without a role is taken for the reader's own, "user".
  return {
    id: textForm(json['id']),
    restrictionId: textForm(json['restriction_id']),
    version: asInt(json['version']),
    status,
    ongoing: status === 'pending' || status === 'in_review',
    content: textForm(json['content']),
    contact: textForm(json['contact']),
    reply: textForm(json['reply']),
    createdAt: parseTime(json['created_at']),
    messages: objectsOf(json['messages']).map(({ role, content, created_at: createdAt }) => ({
      role: textForm(role ?? 'user'),
      content: textForm(content),
      createdAt: parseTime(createdAt),
    })),
  };
}
