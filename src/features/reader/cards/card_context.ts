import type { EventStream } from '../../../common/async/event_stream.ts';
import type {
  AnalyzeEvent,
  AnalyzeRequest,
  TranslateEvent,
  TranslateRequest,
} from '../../../data/translate/translate_events.ts';
import type { LocalExcerptStore } from '../../../data/vocab/local_excerpt_store.ts';
import type { VocabRepository } from '../../../data/vocab/vocab_repository.ts';
import type { HitMessage } from '../../../engine/reader/context/hit_message.ts';
import type { ReaderSettingsController } from '../../../engine/settings/reader_settings_controller.ts';
import { StreamedText } from './streamed_text.ts';

/** The cards' toasts stay above the reading screen's keys. */
export const cardToast = { bottomClearance: 56 };

/** What a card or the analysis knows of its text, of the open book and of the app. */
export interface CardContext {
  readonly hit: HitMessage;
  readonly sourceLang: string;
  readonly bookKey: string;
  /** The catalogue's id, where the book has one. */
  readonly bookId: string | undefined;
  readonly settings: ReaderSettingsController;
  readonly translateRepository: {
    translate(request: TranslateRequest): EventStream<TranslateEvent>;
    analyze(request: AnalyzeRequest): EventStream<AnalyzeEvent>;
  };
  readonly vocabRepository: Pick<VocabRepository, 'add'>;
  readonly excerpts: Pick<LocalExcerptStore, 'save'>;
  /** The book is still open for the reader who opened it. */
  isCurrent(): boolean;
  /** The reader was shown what the text means. */
  onTranslated(): void;
  onSaved(): void;
}

/** The language of translations, as the service names it. */
export function targetLangOf({ settings }: Pick<CardContext, 'settings'>): string {
  const { targetLang } = settings.settings;
  return targetLang === 'zh-Hant' || targetLang === 'en' ? targetLang : 'zh';
}

export function translateHit(context: CardContext): StreamedText {
  const { hit, sourceLang, bookId, translateRepository, isCurrent } = context;
  const request = {
    granularity: hit.kind,
    text: hit.text,
    contextPrev: hit.context ?? '',
    sourceLang,
    targetLang: targetLangOf(context),
    bookId,
  };
  return new StreamedText(() => translateRepository.translate(request), isCurrent);
}
