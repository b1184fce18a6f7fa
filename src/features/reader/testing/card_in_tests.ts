/*
 * Helpers for testing a reader's card without the service. TestCardContext stands in for the
 * card's surroundings: a translate or analyze call opens a stream and records it with its request,
 * and send then feeds the newest stream and waits for the card to react. testHit and refusal build
 * the messages that such tests start from.
 */
import { vi } from 'vitest';
import { EventStream } from '../../../common/async/event_stream.ts';
import type {
  AnalyzeEvent,
  AnalyzeRequest,
  TranslateError,
  TranslateEvent,
} from '../../../data/translate/translate_events.ts';
import type { VocabDraft } from '../../../data/vocab/vocab_draft.ts';
import { afterFrame } from '../../../engine/reader/context/after_frame.ts';
import type { HitMessage } from '../../../engine/reader/context/hit_message.ts';
import { ReaderSettingsController } from '../../../engine/settings/reader_settings_controller.ts';
import type { CardContext } from '../cards/card_context.ts';

export function testHit(kind: HitMessage['kind'], text: string, more: Partial<HitMessage> = {}): HitMessage {
  // The range is fixed, from offset 0 to 6, and does not follow the text; a test that depends on
  // the place passes its own cfi in more, which is spread last and wins.
  const cfi = 'epubcfi(/6/2!/4/2,/1:0,/1:6)';
  return { kind, text, context: undefined, language: 'en', cfi, rect: undefined, ranges: [], ...more };
}

/**
 * Builds an error event with its optional details present but undefined. The message means "the
 * service's own words", so a test can tell it from the card's wording.
 */
export function refusal(code: number | undefined, { network = false } = {}): TranslateError {
  const rest = { retryAfterSeconds: undefined, pause: undefined, reason: undefined };
  return { kind: 'error', message: '服务自己的话', network, code, ...rest };
}

/** Lets everything that is only waiting for a promise or a frame go on. */
export async function settle(): Promise<void> {
  // setImmediate fires after the queued promise callbacks have run; the frame is awaited next, for
  // work that those callbacks put off until then.
  await new Promise((resolve) => setImmediate(resolve));
  await afterFrame();
}

/** The surroundings of one card: the test sends the service's events, and sees what was asked for and saved. */
export class TestCardContext implements CardContext {
  readonly sourceLang = 'fr';
  readonly bookId = '101';
  readonly settings = new ReaderSettingsController(undefined);
  /**
   * Oldest first, with both kinds of request in one list, which is why the event type is unknown
   * here.
   */
  readonly requests: { readonly request: AnalyzeRequest; readonly events: EventStream<unknown> }[] = [];
  readonly translateRepository = {
    translate: (request: AnalyzeRequest) => this._open<TranslateEvent>(request),
    analyze: (request: AnalyzeRequest) => this._open<AnalyzeEvent>(request),
  };
  /**
   * Without an implementation a mock returns undefined; a test that needs another result from
   * saving sets it.
   */
  readonly vocabRepository = { add: vi.fn<CardContext['vocabRepository']['add']>() };
  readonly excerpts = { save: vi.fn<CardContext['excerpts']['save']>() };
  readonly isCurrent = vi.fn(() => true);
  readonly onTranslated = vi.fn();
  readonly onSaved = vi.fn();

  constructor(
    readonly hit: HitMessage,
    readonly bookKey = 'imp_1',
  ) {}

  /** Of every save so far, into the vocabulary or the book's excerpts. */
  get savedGlosses(): string[] {
    // Vocabulary saves come first and excerpts after, whatever order they were made in. An
    // excerpt's draft is the second argument of save.
    const drafts: VocabDraft[] = [
      ...this.vocabRepository.add.mock.calls.map(([draft]) => draft),
      ...this.excerpts.save.mock.calls.map(([, draft]) => draft),
    ];
    return drafts.map(({ gloss }) => gloss);
  }

  /** To the newest request; a text is a piece. */
  async send(...events: (string | TranslateEvent | AnalyzeEvent)[]): Promise<void> {
    for (const event of events) {
      // The card must have made a request before this, or there is no stream to add to.
      this.requests.at(-1)!.events.add(typeof event === 'string' ? { kind: 'delta', text: event } : event);
    }
    await settle();
  }

  /**
   * The stream is recorded before it is returned, so send can reach it as soon as the card has it.
   */
  private _open<T>(request: AnalyzeRequest): EventStream<T> {
    const events = new EventStream<T>();
    this.requests.push({ request, events });
    return events;
  }
}
