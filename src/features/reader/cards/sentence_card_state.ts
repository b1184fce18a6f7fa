import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { type CardContext, targetLangOf, translateHit } from './card_context.ts';
import { ExcerptSaver } from './excerpt_saver.ts';
import type { StreamedText } from './streamed_text.ts';

/** A sentence or paragraph with its translation, which follows the chosen target language. */
export class SentenceCardState extends ChangeNotifier {
  readonly kind: 'sentence' | 'paragraph';
  readonly saver: ExcerptSaver;
  private _targetLang: string;
  private _translation: StreamedText;

  constructor(readonly context: CardContext) {
    super();
    this.kind = context.hit.kind === 'paragraph' ? 'paragraph' : 'sentence';
    this.saver = new ExcerptSaver(context, this.kind);
    this._targetLang = targetLangOf(context);
    this._translation = this._translate();
    context.settings.addListener(this._followTarget);
  }

  get targetLang(): string {
    return this._targetLang;
  }

  get translation(): StreamedText {
    return this._translation;
  }

  override dispose(): void {
    this.context.settings.removeListener(this._followTarget);
    this._translation.dispose();
    super.dispose();
  }

  private readonly _followTarget = (): void => {
    if (targetLangOf(this.context) === this._targetLang) return;
    this._targetLang = targetLangOf(this.context);
    this._translation.dispose();
    this.saver.setGloss('');
    this._translation = this._translate();
    this.notifyListeners();
  };

  private _translate(): StreamedText {
    const translation = translateHit(this.context);
    translation.addListener(() => {
      if (translation.wholeText === '') return;
      this.saver.setGloss(translation.wholeText);
      this.context.onTranslated();
    });
    return translation;
  }
}
