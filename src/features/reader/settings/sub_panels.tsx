/*
 * Holds the three panels that open from the reader's settings: typeface, indent and page turning.
 * They are plain views of the controller's settings: they keep no state and don't subscribe, so
 * whoever shows them must listen to the controller and draw them again after a change. Each choice
 * is written at once, and going back neither saves nor undoes anything. Automatic paging is the
 * exception, as its state and its toggle come in as props and not from the settings.
 */
import {
  optionNames,
  pageModes,
  readerFontFamilies,
  readerLayoutModes,
} from '../../../engine/settings/reader_options.ts';
import type { ReaderSettingsController } from '../../../engine/settings/reader_settings_controller.ts';
import { Switch } from '../../../ui/controls/switch.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { autoPageLabel } from '../panels/auto_page_label.ts';
import { Choice } from './choice.tsx';
import { SubPanelHeader } from './sub_panel_header.tsx';
import styles from './sub_panels.module.css';

/**
 * What every panel here needs. The controller's owner is expected to redraw the panel when the
 * settings change.
 */
interface SubPanelProps {
  readonly controller: ReaderSettingsController;
  readonly onBack: () => void;
}

/**
 * Shows one card for each font family, with the chosen one repeated in the subtitle. The sample
 * letters get their family through data-font and are hidden from screen readers, which hear just
 * the name.
 */
export function FontPanel({ controller, onBack }: SubPanelProps) {
  const { tr } = useViewContext();
  // Read afresh at every drawing, so the subtitle and the chosen card always agree.
  const chosen = controller.settings.fontFamily;
  return (
    <div data-testid="font-panel">
      <SubPanelHeader
        title={tr('字体', 'Font')}
        subtitle={tr('当前选择 · ', 'Selected · ') + tr(...readerFontFamilies[chosen])}
        onBack={onBack}
      />
      <div className={`${styles.body} ${styles.thirds}`}>
        {optionNames(readerFontFamilies).map((fontFamily) => (
          <Choice
            key={fontFamily}
            className={styles.fontCard}
            chosen={fontFamily === chosen}
            testId={`font-card-${fontFamily}`}
            onTap={() => controller.change({ fontFamily })}
          >
            <span className={styles.sample} data-font={fontFamily} aria-hidden="true">
              Aa
            </span>
            {tr(...readerFontFamilies[fontFamily])}
          </Choice>
        ))}
      </div>
    </div>
  );
}

/**
 * Chooses between flush and indented paragraphs. The two settings behind it are tied in one
 * direction: choosing flush turns the spacing on, while choosing indent leaves the spacing alone.
 * Going from indented without spacing to flush and back therefore ends with spacing on.
 */
export function IndentPanel({ controller, onBack }: SubPanelProps) {
  const { tr } = useViewContext();
  const { textIndent, paragraphSpacing } = controller.settings;
  const spacingLabel = tr('段间距', 'Paragraph spacing');
  // The spacing switch can be used only with indented paragraphs. With flush ones it shows on,
  // whatever is stored, and has no handler: textIndent false and paragraphSpacing false still show
  // as on. With indented ones it shows and changes the stored value.
  return (
    <div data-testid="indent-panel">
      <SubPanelHeader title={tr('首行缩进', 'First-line indent')} onBack={onBack} />
      <div className={`${styles.body} ${styles.halves}`}>
        <Choice
          className={styles.indentCard}
          chosen={!textIndent}
          testId="indent-card-flush"
          // Flush paragraphs without space between them could not be told apart.
          onTap={() => controller.change({ textIndent: false, paragraphSpacing: true })}
        >
          <IndentGlyph indent={false} />
          {tr('首行顶格', 'No indent')}
        </Choice>
        <div className={styles.withSpacing}>
          <Choice
            className={styles.indentCard}
            chosen={textIndent}
            testId="indent-card-indent"
            onTap={() => controller.change({ textIndent: true })}
          >
            <IndentGlyph indent />
            {tr('首行缩进', 'First-line indent')}
          </Choice>
          <div className={styles.spacing}>
            {spacingLabel}
            <div className={styles.spacingBox} data-testid="settings-paragraph-spacing-box">
              <Switch
                label={spacingLabel}
                value={paragraphSpacing || !textIndent}
                testId="settings-paragraph-spacing"
                onChanged={textIndent ? (on) => controller.change({ paragraphSpacing: on }) : undefined}
              />
            </div>
          </div>
        </div>
      </div>
    </div>
  );
}

/**
 * Draws three lines of text as a picture. Only the first one differs: it starts at x = 16 when
 * indented and at x = 2, in line with the others, when flush. It is hidden from screen readers
 * because the card has a written label.
 */
function IndentGlyph({ indent }: { readonly indent: boolean }) {
  return (
    <svg width="50" height="26" stroke="currentColor" strokeWidth="2.5" strokeLinecap="round" aria-hidden="true">
      <path d={`M${indent ? 16 : 2} 3H48M2 13H48M2 23H48`} />
    </svg>
  );
}

export interface PageModePanelProps extends SubPanelProps {
  /**
   * Whether pages are turning by themselves right now. It only decides the label of the toggle.
   */
  readonly autoPaging: boolean;
  /**
   * Both starts and stops automatic paging, so the panel needs no check of its own before calling
   * it.
   */
  readonly onToggleAutoPage: () => void;
}

/**
 * Chooses the layout of the pages and the way they turn, and carries the toggle for automatic
 * paging in its header. Layout and page mode are written separately: picking one sends no value
 * for the other, even though the note tells that vertical scrolling uses one column.
 */
export function PageModePanel({ controller, onBack, autoPaging, onToggleAutoPage }: PageModePanelProps) {
  const context = useViewContext();
  const { tr } = context;
  // Both groups below compare with this one snapshot, so each shows the choice that was stored
  // when the panel was drawn.
  const { settings } = controller;
  return (
    <div data-testid="page-mode-panel">
      <SubPanelHeader
        title={tr('翻页方式', 'Page turning')}
        onBack={onBack}
        trailing={
          <button
            type="button"
            className={styles.autoToggle}
            data-testid="page-mode-auto-toggle"
            onClick={onToggleAutoPage}
          >
            {autoPageLabel(context, autoPaging)}
          </button>
        }
      />
      <div className={styles.body}>
        <div className={styles.thirds}>
          {optionNames(readerLayoutModes).map((layoutMode) => (
            <Choice
              key={layoutMode}
              chosen={layoutMode === settings.layoutMode}
              testId={`reader-layout-${layoutMode}`}
              onTap={() => controller.change({ layoutMode })}
            >
              {tr(...readerLayoutModes[layoutMode])}
            </Choice>
          ))}
        </div>
        <p className={styles.note}>
          {tr(
            '双页在空间充足时显示，上下滚动保持单栏',
            'Two pages appear when there is room. Vertical scrolling uses one column.',
          )}
        </p>
        {optionNames(pageModes).map((pageMode) => (
          <Choice
            key={pageMode}
            className={styles.modeRow}
            chosen={pageMode === settings.pageMode}
            testId={`page-mode-${pageMode}`}
            onTap={() => controller.change({ pageMode })}
          >
            {tr(...pageModes[pageMode])}
          </Choice>
        ))}
      </div>
    </div>
  );
}
