/*
 * Turns the decoded JSON of a translation's or analysis's final event into typed values, and
 * defines the events a reader of either stream receives. The `kind` field tells the members of
 * each union apart, so a loop over a stream can narrow an event by it. The readers are lenient: a
 * missing or malformed field becomes an empty text, an empty list or `undefined` instead of an
 * exception, so one bad field doesn't cost the reader the rest of the answer.
 */
import type { JsonObject } from '../../common/json_values.ts';
import { asObject, objectsOf, textForm } from '../../common/json_values.ts';
import { serviceCode } from '../api/service_code.ts';
import type { TranslationPause } from './translation_pause.ts';

export interface TranslateRequest {
  readonly granularity: 'word' | 'sentence' | 'paragraph';
  readonly text: string;
  /** The text before it, or around a word. */
  readonly contextPrev: string;
  readonly sourceLang: string;
  readonly targetLang: string;
  readonly bookId?: string;
}

export interface AnalyzeRequest {
  readonly text: string;
  readonly contextPrev?: string;
  readonly sourceLang: string;
  readonly targetLang: string;
  readonly bookId?: string;
}

/** The next piece of a translation that is still being made. */
export interface TranslateDelta {
  readonly kind: 'delta';
  readonly text: string;
}

export interface TranslateDone {
  readonly kind: 'done';
  /** The whole translation; when empty, the pieces hold it. */
  readonly text: string;
  readonly detail: WordDetail | undefined;
}

export interface AnalyzeDone {
  readonly kind: 'analyzed';
  readonly translation: string;
  readonly tokens: readonly AnalyzeToken[];
  /**
   * At most three, none of them empty.
   */
  readonly grammarNotes: readonly string[];
}

export interface TranslateError {
  readonly kind: 'error';
  readonly message: string;
  /** No connection, or no answer in time. */
  readonly network: boolean;
  /**
   * The service's refusal code, or `undefined` when the failure was no refusal, such as a lost
   * connection or an answer cut short.
   */
  readonly code: number | undefined;
  readonly retryAfterSeconds: number | undefined;
  /**
   * Set just for the refusal code that stands for a pause; other refusals leave it `undefined`.
   */
  readonly pause: TranslationPause | undefined;
  readonly reason: string | undefined;
}

const onlineGuardCodes = [
  serviceCode.translatedOnTooManyDevices,
  serviceCode.tooManyRequests,
  serviceCode.deviceUnconfirmed,
  serviceCode.appOutdated,
  serviceCode.translationClosed,
];

/** The account's or the service's limits on online use stand in the way; trying again at once won't help. */
export function isOnlineGuardError(code: number | undefined): boolean {
  return code !== undefined && onlineGuardCodes.includes(code);
}

export type TranslateEvent = TranslateDelta | TranslateDone | TranslateError;
export type AnalyzeEvent = TranslateDelta | AnalyzeDone | TranslateError;

export interface WordDetail {
  readonly phonetic: string | undefined;
  readonly examples: readonly WordDetailExample[];
}

export interface WordDetailExample {
  readonly source: string;
  readonly translation: string;
}

/** One word of an analysed sentence. */
export interface AnalyzeToken {
  readonly surface: string;
  readonly lemma: string;
  readonly pos: string;
  readonly gloss: string;
  readonly formNote: string | undefined;
}

export function readTranslateDone(json: JsonObject): TranslateDone {
  const detail = asObject(json['detail']);
  return { kind: 'done', text: textForm(json['text']), detail: detail && readWordDetail(detail) };
}

function readWordDetail(json: JsonObject): WordDetail {
  // An empty phonetic becomes `undefined`, so a caller has one case of absence to test for.
  return {
    phonetic: textForm(json['phonetic']) || undefined,
    examples: objectsOf(json['examples']).map((example) => ({
      source: textForm(example['source']),
      translation: textForm(example['translation']),
    })),
  };
}

export function readAnalyzeDone(json: JsonObject): AnalyzeDone {
  const { translation, grammar_notes: notes } = json;
  // Notes are filtered before they are cut to three, so blanks don't use up places: `['a', '',
  // 'b', 3, 'c', 'd']` gives a, b, c. A token without a surface turns into an empty list, which
  // `flatMap` drops.
  return {
    kind: 'analyzed',
    translation: typeof translation === 'string' ? translation : '',
    tokens: objectsOf(json['tokens']).flatMap((token) => readToken(token) ?? []),
    grammarNotes: (Array.isArray(notes) ? notes : []).filter(isText).slice(0, 3),
  };
}

function readToken(json: JsonObject): AnalyzeToken | undefined {
  const { surface, form_note: formNote } = json;
  // The surface is the one field a token can't do without; the lemma falls back to it, and the
  // others may be empty.
  if (!isText(surface)) return undefined;
  return {
    surface,
    lemma: textForm(json['lemma'] ?? surface),
    pos: textForm(json['pos']),
    gloss: textForm(json['gloss']),
    formNote: isText(formNote) ? formNote : undefined,
  };
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
