import type { AppScope } from '../../../app/app_scope.ts';
import { Emitter } from '../../../common/async/emitter.ts';
import { Endings } from '../../../common/async/endings.ts';
import { withTimeLimit } from '../../../common/async/time_limit.ts';
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { logFailure } from '../../../common/debug_log.ts';
import type { HitMessage, HitRect, IsOneWord } from '../../../engine/reader/context/hit_message.ts';
import type { SentenceNav } from '../../../engine/worker/book_jobs.ts';
import type { ReaderBars } from '../bars/reader_bars.ts';
import type { BookDictionary } from '../book_dictionary.ts';
import type { OpenReading } from '../open_reading.ts';
import type { PlaceMove } from '../place_keeper.ts';
import type { ReadingRecorder } from '../reading_recorder.ts';
import type { ReadingSituation } from '../reading_situation.ts';
import type { CardContext } from './card_context.ts';
import { EarlyLookup } from './early_lookup.ts';
import type { ReadAloud } from './read_aloud.ts';
import { SentenceCardState } from './sentence_card_state.ts';
import { speechSample } from './speech_sample.ts';
import { WordCardState } from './word_card_state.ts';

const tapSettings = { word: 'singleTapAction', sentence: 'doubleTapAction', paragraph: 'tripleTapAction' } as const;

/** In ms: how long a word's mark and card wait for its entry: the card appears whole instead of growing a frame later. */
const entryWait = 40;

interface CardHostNeeds {
  readonly reading: OpenReading;
  readonly situation: ReadingSituation;
  readonly bars: ReaderBars;
  readonly dictionary: BookDictionary;
  readonly speech: ReadAloud;
  readonly moves: Emitter<PlaceMove>;
  readonly recorder: Pick<ReadingRecorder, 'recordTranslation'>;
  readonly translateRepository: CardContext['translateRepository'];
  readonly services: Pick<AppScope, 'readerSettings' | 'appSettings' | 'vocabRepository' | 'excerpts' | 'wordActivity'>;
}

interface OpenCard {
  /** The same for the same text in the same place. */
  readonly key: string;
  readonly state: WordCardState | SentenceCardState;
  /** None once the text has moved from under the card. */
  readonly anchor: HitRect | undefined;
}

/** Does with a tapped text what the reader's settings say, and holds the one card that is open. */
export class CardHost extends ChangeNotifier {
  /** The place of each excerpt saved from a card or an analysis, also from one that has closed since. */
  readonly excerptSaved = new Emitter<string | undefined>();
  private _card: OpenCard | undefined;
  private _lastHit: HitMessage | undefined;
  private _spoken: { readonly key: string; readonly isNewest: () => boolean } | undefined;
  private _lastHitText: string | undefined;
  private _showsSettings = false;
  private readonly _early = new EarlyLookup();
  private readonly _endings = new Endings();

  constructor(private readonly _needs: CardHostNeeds) {
    super();
    this._endings.listen(_needs.bars, () => this._followPanel());
    this._endings.listen(_needs.dictionary, () => this._followDictionary());
    this._endings.add(_needs.moves.listen((move) => this._followMove(move)));
    _needs.reading.engine.isOneWord = this._isOneWord;
  }

  get speech(): ReadAloud {
    return this._needs.speech;
  }

  get dictionary(): BookDictionary {
    return this._needs.dictionary;
  }

  get card(): OpenCard | undefined {
    return this._card;
  }

  /** Kind and text of the last card. */
  get lastHitText(): string | undefined {
    return this._lastHitText;
  }

  onWordTouched(hit: HitMessage): void {
    const { dictionary, services } = this._needs;
    const isWanted = services.readerSettings.settings.singleTapAction === 'translate';
    const service = isWanted ? dictionary.serviceForHit(hit) : undefined;
    if (service) void this._early.start(service, hit.text);
  }

  onTap(hit: HitMessage): void {
    const { reading, situation, services } = this._needs;
    if (!reading.isCurrent() || !situation.inForeground.value || this._showsSettings) return;
    this._lastHit = hit;
    const action = services.readerSettings.settings[tapSettings[hit.kind]];
    if (action === 'translate') return this.open(hit);

    const { speech, dictionary } = this._needs;
    const key = this._keyOf(hit);
    // Before the card closes, which silences the voice.
    const isBeingRead = speech.isRunning && this._spoken?.key === key && this._spoken.isNewest();
    this.close();
    reading.engine.clearHitHighlight();
    if (action === 'none' || isBeingRead) return;
    void speech.read(hit.text, dictionary.languageForHit(hit));
    this._spoken = { key, isNewest: speech.undisturbed() };
  }

  /** Also for a selected passage. The lookup and the request are under way before anything is drawn. */
  open(hit: HitMessage): void {
    const { reading, speech, dictionary } = this._needs;
    if (!reading.isCurrent()) return;
    this._lastHit = hit;
    this._lastHitText = `${hit.kind}: ${hit.text}`;
    speech.stop();
    const key = this._keyOf(hit);
    const before = this._card;
    if (before?.key !== key) before?.state.dispose();
    this._card = { key, state: before?.key === key ? before.state : this._makeCard(hit), anchor: hit.rect };
    dictionary.followCard(hit);
    this._announce(this._card.state);
  }

  /** Silences the voice, also where no card is open. */
  readonly close = (): void => {
    const { reading, speech, dictionary } = this._needs;
    speech.stop();
    if (!this._card) return;
    this._card.state.dispose();
    this._card = undefined;
    dictionary.followCard(undefined);
    reading.engine.clearHitHighlight();
    this.notifyListeners();
  };

  sentenceNav(cfi: string): Promise<SentenceNav> {
    return this._needs.reading.engine.sentenceNav(cfi);
  }

  /** The card goes first: it would hide the sentence that lights up. */
  goToSentence(cfi: string): void {
    this.close();
    void this._needs.reading.engine.goToSentence(cfi);
  }

  /** Lets the reader try the voice in the translation settings; true when it speaks. */
  readonly previewSpeech = async (): Promise<boolean> => {
    const { reading, speech } = this._needs;
    const isWanted = speech.undisturbed();
    const { text, language } = await speechSample(reading.engine, reading.sourceLang, this._lastHit);
    return isWanted() && this._showsSettings && (await speech.speak(text, language)) === 'spoken';
  };

  override dispose(): void {
    this._endings.dispose();
    this._card?.state.dispose();
    this.excerptSaved.close();
    super.dispose();
  }

  private readonly _isOneWord: IsOneWord = async (joined) => {
    const service = this._needs.dictionary.serviceForHit(joined);
    if (!service) return false;
    // A tap is marked in time, also when the dictionary is slow or fails.
    const lookup = withTimeLimit(this._early.start(service, joined.text), entryWait);
    const entry = await lookup.catch(() => undefined);
    // A French dictionary also answers for "dit-il", with the entry of its verb.
    return entry?.word.includes('-') === true;
  };

  private _announce(state: OpenCard['state']): void {
    if (state.kind !== 'word' || state.lookup !== 'waiting') return this.notifyListeners();
    const announce = () => {
      clearTimeout(timer);
      state.removeListener(announce);
      this.notifyListeners();
    };
    const timer = setTimeout(announce, entryWait);
    state.addListener(announce);
  }

  private _keyOf(hit: HitMessage): string {
    const language = this._needs.dictionary.languageForHit(hit);
    return [hit.kind, hit.text, hit.cfi, language, hit.kind === 'word' ? hit.context : ''].join('|');
  }

  private _makeCard(hit: HitMessage): OpenCard['state'] {
    const { reading, dictionary, translateRepository, services } = this._needs;
    const sourceLang = dictionary.languageForHit(hit);
    const context: CardContext = {
      hit,
      sourceLang,
      bookKey: reading.bookKey,
      bookId: reading.book?.bookId,
      settings: services.readerSettings,
      translateRepository,
      vocabRepository: services.vocabRepository,
      excerpts: services.excerpts,
      isCurrent: () => reading.isCurrent(),
      onTranslated: () => this._recordTranslation(hit, sourceLang),
      onSaved: () => this.excerptSaved.emit(hit.cfi),
    };
    if (hit.kind !== 'word') return new SentenceCardState(context);
    return new WordCardState(context, services.appSettings.settings, this._early);
  }

  private _recordTranslation({ kind, text, ranges }: HitMessage, language: string): void {
    const { reading, recorder, services } = this._needs;
    if (!reading.isCurrent()) return;
    if (kind === 'word') {
      services.wordActivity
        .record({ surface: text, sourceLang: language })
        .catch(logFailure('A lookup was not counted'));
    }
    if (ranges.length > 0) void recorder.recordTranslation(ranges, kind);
  }

  /** Over the same place in a new layout the card stays, but no longer points at anything. */
  private _followMove({ isElsewhere }: PlaceMove): void {
    this._lastHit = undefined;
    if (isElsewhere || !this._card) return this.close();
    this._needs.speech.stop();
    this._card = { ...this._card, anchor: undefined };
    this.notifyListeners();
  }

  /** The translation settings come with no card under them, and take their sample along when they go. */
  private _followPanel(): void {
    const showsSettings = this._needs.bars.panel === 'translation';
    if (showsSettings !== this._showsSettings) this.close();
    this._showsSettings = showsSettings;
  }

  private _followDictionary(): void {
    const { language, isOpening, service } = this._needs.dictionary;
    const state = this._card?.state;
    if (state?.kind !== 'word') return;
    state.setDictionary(isOpening || language !== state.context.sourceLang ? 'opening' : (service ?? 'none'));
  }
}
