import { Emitter } from '../common/async/emitter.ts';
import { dictPackLanguages } from '../common/book_language.ts';
import { debugLog, describeError } from '../common/debug_log.ts';
import { FormatError } from '../common/errors.ts';
import { sha256Hex } from '../common/sha256.ts';
import type { Files } from '../platform/storage/files.ts';
import type { BuiltInDictionary } from './built_in_dictionary.ts';
import { builtInDictionary } from './built_in_dictionary.ts';
import type { DictService } from './dict_service.ts';
import { SqliteDictService } from './dict_service.ts';
import { DictionaryThread } from './thread/dictionary_thread.ts';

const english = 'databases/ecdict-lite.sqlite';
/** The SHA-256 of what was copied to the path above. */
const englishMark = `${english}.sha256`;

/** Knows where each language's dictionary lies, opens it, and puts new ones in place. One for the whole app. */
export class DictRouter {
  /** The language of a pack that proved damaged and was removed for it. */
  readonly damaged = new Emitter<string>();
  private readonly _thread: DictionaryThread;
  private _placing: Promise<void> | undefined;
  private _english: Promise<SqliteDictService> | undefined;

  constructor(
    private readonly _files: Files,
    private readonly _builtIn: BuiltInDictionary = builtInDictionary,
  ) {
    this._thread = new DictionaryThread(_files);
  }

  /** Starts the thread and puts the built-in dictionary in place: nearly all the time that a first opening takes. */
  async prepare(): Promise<void> {
    this._thread.prepare();
    this._placing ??= this._thread.change(english, async () => {
      if (await this._hasEnglishCopy()) return;
      await this._copyEnglish().catch(async (error: unknown) => {
        // Without room for both, an earlier version answers until a later start.
        if (!(await this._files.exists('support', english))) throw error;
        debugLog(`The new dictionary was not stored: ${describeError(error)}`);
      });
    });
    await this._placing.catch((error: unknown) => {
      this._placing = undefined;
      throw error;
    });
  }

  /** Takes a plain code such as "en"; undefined when there is no dictionary for it on this device. */
  async openForLanguage(lang: string): Promise<DictService | undefined> {
    if (lang === 'en') {
      this._english ??= this._openEnglish();
      return this._english.catch((error: unknown) => {
        this._english = this._placing = undefined;
        throw error;
      });
    }
    if (!dictPackLanguages.includes(lang)) return undefined;
    const installed = this.installedFile(lang);
    if (!(await this._files.exists('support', installed))) return undefined;
    return SqliteDictService.open(this._thread, installed, async () => {
      await this.removeInstalled(lang);
      this.damaged.emit(lang);
      return false;
    });
  }

  /** Where a language's pack lies among the support files, once it is installed. */
  installedFile(lang: string): string {
    if (!dictPackLanguages.includes(lang)) throw new TypeError('不支持的词典语言包');
    return `dict/${lang}.sqlite`;
  }

  /** Checks a downloaded pack and puts a copy in place of the installed one; until then that one answers. */
  async installFromFile(lang: string, path: string): Promise<void> {
    const installed = this.installedFile(lang);
    if (!(await this._thread.isPackOf(path, lang))) throw new FormatError('词典文件不完整或语言不匹配');
    await this._thread.change(installed, async () => {
      await this._files.write('support', installed, await this._files.blob('support', path));
    });
  }

  async removeInstalled(lang: string): Promise<void> {
    const installed = this.installedFile(lang);
    await this._thread.change(installed, () => this._files.remove('support', installed));
  }

  /** Gives up the copy of the built-in dictionary. The next opening makes another. */
  async removeCopy(): Promise<void> {
    this._english = this._placing = undefined;
    await this._thread.change(english, () => this._files.remove('support', english));
  }

  private async _openEnglish(): Promise<SqliteDictService> {
    await this.prepare();
    return SqliteDictService.open(this._thread, english, async () => {
      await this._thread.change(english, () => this._copyEnglish());
      return true;
    });
  }

  private async _hasEnglishCopy(): Promise<boolean> {
    const [mark, length] = await Promise.all([
      this._files.readText('support', englishMark).catch(() => undefined),
      this._files.length('support', english),
    ]);
    return mark === this._builtIn.sha256 && length === this._builtIn.length;
  }

  private async _copyEnglish(): Promise<void> {
    const { sha256 } = this._builtIn;
    const [content] = await Promise.all([this._builtIn.load(), this._files.remove('support', englishMark)]);
    if ((await sha256Hex(content)) !== sha256) throw new Error('The dictionary is not of this version.');
    await this._files.write('support', english, content);
    // Last: a copy that broke off is made again.
    await this._files.write('support', englishMark, sha256);
  }
}
