import type { ReactNode } from 'react';
import type { AnalyzeToken } from '../../../data/translate/translate_events.ts';
import { ProgressBar } from '../../../ui/controls/progress_bar.tsx';
import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import { Pieces } from './ai_stream_view.tsx';
import styles from './analysis_sheet.module.css';
import { AnalysisState } from './analysis_state.ts';
import { VocabSaveButton } from './card_buttons.tsx';
import type { CardContext } from './card_context.ts';
import { failureText, useFailureReport } from './refusals.tsx';
import { SentenceNavSection, type SentenceNavigation } from './sentence_nav_section.tsx';

export async function showAnalysisSheet(
  context: ViewContext,
  source: CardContext,
  navigation: SentenceNavigation,
): Promise<void> {
  const state = new AnalysisState(source);
  await showVunaPanelSheet(context, () => <AnalysisSheet state={state} navigation={navigation} />, {
    key: 'analysis-sheet',
    label: context.tr('句子分析', 'Sentence analysis'),
    background: 'surface',
    handle: true,
    extents: [0.6, 0.95],
  });
  state.dispose();
}

interface AnalysisSheetProps {
  readonly state: AnalysisState;
  readonly navigation: SentenceNavigation;
}

function AnalysisSheet({ state, navigation }: AnalysisSheetProps) {
  const { tr } = useViewContext();
  const { context: source } = useNotifier(state);
  const { cfi } = source.hit;
  useFailureReport(state.analysis, tr('分析服务不可用，请稍后重试', 'Analysis is unavailable. Try again later.'));

  return (
    <>
      <header className={styles.header}>
        <h2>{tr('句子分析', 'Sentence analysis')}</h2>
        <VocabSaveButton saver={state.saver} />
      </header>
      <div className={styles.analysis} role="group" aria-label={tr('句子分析', 'Sentence analysis')} tabIndex={0}>
        <Analysis state={state} />
      </div>
      {cfi !== undefined && <SentenceNavSection cfi={cfi} lang={source.sourceLang} navigation={navigation} />}
    </>
  );
}

function Analysis({ state: { analysis, targetLang, context: source } }: { readonly state: AnalysisState }) {
  const context = useViewContext();
  const { tr } = context;

  if (analysis.kind === 'failed') {
    const otherwise = tr('句子分析暂不可用，请稍后重试。', 'Sentence analysis is unavailable. Try again later.');
    return (
      <p className={styles.status} role="alert" data-testid="analysis-error">
        {failureText(context, analysis, otherwise)}
      </p>
    );
  }
  if (analysis.kind === 'streaming' && analysis.text === '') {
    const label = tr('正在分析句子…', 'Analyzing sentence…');
    return (
      <div className={styles.status} data-testid="analysis-loading">
        {label}
        <ProgressBar label={label} />
      </div>
    );
  }
  const { tokens = [], grammarNotes = [] } = analysis.kind === 'done' ? analysis.done : {};
  return (
    <>
      <Section title={tr('原句', 'Original')}>
        <p lang={source.sourceLang} dir="auto" data-testid="analysis-sentence">
          {source.hit.text}
        </p>
      </Section>
      <Section title={tr('整句译文', 'Translation')}>
        <p className={styles.translation} lang={targetLang} data-testid="analysis-translation">
          {analysis.kind === 'done' ? analysis.text : <Pieces text={analysis.text} lang={targetLang} />}
        </p>
      </Section>
      {tokens.length > 0 && (
        <Section title={tr('逐词释义', 'Word meanings')}>
          <ul className={styles.tokens} lang={targetLang}>
            {tokens.map((token, i) => (
              <TokenRow key={i} token={token} lang={source.sourceLang} testId={`analysis-token-${i}`} />
            ))}
          </ul>
        </Section>
      )}
      {grammarNotes.length > 0 && (
        <Section title={tr('语法要点', 'Grammar')}>
          {grammarNotes.map((note, i) => (
            <p key={i} className={styles.grammar} lang={targetLang} data-testid={`analysis-note-${i}`}>
              <span>• </span>
              {note}
            </p>
          ))}
        </Section>
      )}
    </>
  );
}

function Section({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section className={styles.section}>
      <h3>{title}</h3>
      {children}
    </section>
  );
}

interface TokenRowProps {
  readonly token: AnalyzeToken;
  readonly lang: string;
  readonly testId: string;
}

function TokenRow({ token: { surface, lemma, pos, gloss, formNote }, lang, testId }: TokenRowProps) {
  return (
    <li data-testid={testId}>
      <p className={styles.token}>
        <b lang={lang} dir="auto">
          {surface}
        </b>
        {lemma !== surface && (
          <small lang={lang} dir="auto">
            {lemma}
          </small>
        )}
        {pos !== '' && <span className={styles.chip}>{pos}</span>}
      </p>
      {gloss !== '' && <p>{gloss}</p>}
      {formNote !== undefined && <small>{formNote}</small>}
    </li>
  );
}
