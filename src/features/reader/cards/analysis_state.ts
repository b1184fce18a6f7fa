import { ChangeNotifier } from '../../../common/change_notifier.ts';
import type { AnalyzeDone } from '../../../data/translate/translate_events.ts';
import { type CardContext, targetLangOf } from './card_context.ts';
import { ExcerptSaver } from './excerpt_saver.ts';
import { type AiState, StreamedText } from './streamed_text.ts';

/** The online analysis of a sentence, and saving the sentence with its translation. */
export class AnalysisState extends ChangeNotifier {
  readonly targetLang: string;
  readonly saver: ExcerptSaver;
  private readonly _analysis: StreamedText<AnalyzeDone>;

  constructor(readonly context: CardContext) {
    super();
    const { hit, sourceLang, bookId, translateRepository, isCurrent } = context;
    this.targetLang = targetLangOf(context);
    this.saver = new ExcerptSaver(context, 'sentence');
    const request = { text: hit.text, contextPrev: hit.context, sourceLang, targetLang: this.targetLang, bookId };
    this._analysis = new StreamedText<AnalyzeDone>(() => translateRepository.analyze(request), isCurrent);
    this._analysis.addListener(() => {
      this.saver.setGloss(this._analysis.wholeText);
      this.notifyListeners();
    });
  }

  get analysis(): AiState<AnalyzeDone> {
    return this._analysis.state;
  }

  override dispose(): void {
    this._analysis.dispose();
    super.dispose();
  }
}
