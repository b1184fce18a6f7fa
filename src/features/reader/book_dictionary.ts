import { isDictPackLanguage, normalizeBookLanguage } from '../../common/book_language.ts';
import { ChangeNotifier } from '../../common/change_notifier.ts';
import { debugLog, describeError, logFailure } from '../../common/debug_log.ts';
import { resolveSelectionLanguage } from '../../common/selection_language.ts';
import type { PromptStore } from '../../data/settings/prompt_store.ts';
import { dictErrorText } from '../../dict/dict_error_text.ts';
import type { DictPackSnapshot } from '../../dict/dict_pack_info.ts';
import type { DictPackStore } from '../../dict/dict_pack_store.ts';
import type { DictRouter } from '../../dict/dict_router.ts';
import type { DictService } from '../../dict/dict_service.ts';
import type { HitMessage } from '../../engine/reader/context/hit_message.ts';
import type { OpenReading } from './open_reading.ts';

export interface DictionarySources {
  readonly dictRouter: Pick<DictRouter, 'openForLanguage' | 'damaged'>;
  readonly dictPacks: DictPackStore;
  readonly promptStore: PromptStore;
}

type HitText = Pick<HitMessage, 'text' | 'context' | 'language'>;

/** A language's dictionary as it was opened for one state of its pack. */
interface Binding {
  readonly pack: string | undefined;
  isOpening: boolean;
  service?: DictService | undefined;
  hasFailed?: boolean;
}

/** Keeps the dictionary open for the language that is being read, and offers its pack where that is missing. */
export class BookDictionary extends ChangeNotifier {
  private readonly _bindings = new Map<string, Binding>();
  private readonly _stopHearingOfDamage: () => void;
  private _language: string | undefined;
  private _cardHit: HitMessage | undefined;

  constructor(
    private readonly _reading: OpenReading,
    private readonly _sources: DictionarySources,
  ) {
    super();
    _sources.dictPacks.addListener(this._followPacks);
    _sources.promptStore.addListener(this._notify);
    // Else the pack would be gone without a word. The store has heard of it first.
    this._stopHearingOfDamage = _sources.dictRouter.damaged.listen((language) => this._tellError(language));
  }

  /** The open card's, else the section's, else the book's. */
  get language(): string {
    return this._language ?? this._reading.sourceLang;
  }

  /** It is not known yet whether there is a dictionary. */
  get isOpening(): boolean {
    return this._bindings.get(this.language)?.isOpening ?? true;
  }

  /** The same object for as long as the same pack is installed. */
  get service(): DictService | undefined {
    return this._bindings.get(this.language)?.service;
  }

  get pack(): DictPackSnapshot {
    return this._sources.dictPacks.snapshot(this.language);
  }

  get offersPack(): boolean {
    const isMissing = isDictPackLanguage(this.language) && !this.isOpening && !this.service;
    return isMissing && !this._cardHit && !this._sources.promptStore.isDictPromptDismissed(this.language);
  }

  /** The dictionary of a hit's own language, if it is open. */
  serviceForHit(hit: HitText): DictService | undefined {
    return this._bindings.get(this.languageForHit(hit))?.service;
  }

  languageForHit({ language, text, context }: HitText): string {
    return (
      normalizeBookLanguage(language) ??
      resolveSelectionLanguage(this._reading.sourceLang, this._sectionLanguage, text, { context })
    );
  }

  /** The hit whose card is open; none when it has closed. A dictionary that was open before is there at once. */
  followCard(hit: HitMessage | undefined): void {
    this._cardHit = hit;
    this.followText();
    // The connection may be back.
    if (hit && this._bindings.get(this.language)?.hasFailed) {
      this._bindings.delete(this.language);
      this._followPacks();
    }
    this.notifyListeners();
  }

  /** After each move. The first one comes with the first page, which so doesn't wait for the dictionary. */
  followText(): void {
    const language = this._cardHit
      ? this.languageForHit(this._cardHit)
      : (normalizeBookLanguage(this._sectionLanguage) ?? this._reading.sourceLang);
    if (language === this._language) return;
    this._language = language;
    if (isDictPackLanguage(language)) void this._sources.dictPacks.ensureLoaded();
    this._followPacks();
  }

  /** For good, and without waiting for the device to store it. */
  dismissOffer(): void {
    this._sources.promptStore.dismissDictPrompt(this.language).catch(logFailure('A dismissal was not kept'));
  }

  async download(): Promise<void> {
    const { language } = this;
    const { dictPacks } = this._sources;
    if (!isDictPackLanguage(language)) return;
    this.dismissOffer();
    await dictPacks.ensureLoaded();
    await dictPacks.download(language);
    this._tellError(language);
  }

  override dispose(): void {
    this._sources.dictPacks.removeListener(this._followPacks);
    this._sources.promptStore.removeListener(this._notify);
    this._stopHearingOfDamage();
    super.dispose();
  }

  private get _sectionLanguage(): string | undefined {
    return this._reading.engine.currentSectionModel?.language;
  }

  private _tellError(language: string): void {
    const { error, installed } = this._sources.dictPacks.snapshot(language);
    if (error) this._reading.toast((words) => dictErrorText(words, error, { packKept: installed }));
  }

  private readonly _notify = (): void => this.notifyListeners();

  /** The store also tells of every step of a download; only another pack makes another dictionary. */
  private readonly _followPacks = (): void => {
    const language = this._language;
    if (language === undefined) return;
    const pack = this.pack.installed ? this.pack.installedSha256 : undefined;
    const binding = this._bindings.get(language);
    if (!binding || binding.pack !== pack) void this._open(language, { pack, isOpening: true });
    this.notifyListeners();
  };

  private async _open(language: string, binding: Binding): Promise<void> {
    this._bindings.set(language, binding);
    try {
      binding.service = await this._sources.dictRouter.openForLanguage(language);
    } catch (error) {
      debugLog(`The dictionary for ${language} did not open: ${describeError(error)}`);
      binding.hasFailed = true;
    }
    binding.isOpening = false;
    this.notifyListeners();
  }
}
