import { AppScope } from '../../../app/app_scope.ts';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useSystemBarColor } from '../../../ui/palette_scope.tsx';
import { useOwned, useSelected } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { readerPanelProperties, ReaderPanelStyle } from '../panels/reader_panel_style.ts';
import styles from './notes_page.module.css';
import { type NotesOptions, NotesState } from './notes_state.ts';
import { NotesView } from './notes_view.tsx';

export interface NotesPageProps extends Pick<NotesOptions, 'bookKey' | 'initialTab'> {
  readonly bookTitle: string;
}

/** A book's excerpts, notes and bookmarks away from the reading screen. Closes with the place of the one chosen. */
export function NotesPage({ bookTitle, bookKey, initialTab }: NotesPageProps) {
  const context = useViewContext();
  const { readerSettings } = AppScope.of(context);
  const state = useOwned(() => new NotesState(context, { bookKey, initialTab, showBookmarks: true }));
  const theme = useSelected(readerSettings, () => readerSettings.settings.themeColor);
  useSystemBarColor(ReaderPanelStyle.surface(theme));
  return (
    <div className={styles.page} style={readerPanelProperties(theme)}>
      <PageScaffold title={state.isCurrent ? bookTitle : ''}>
        <div className={styles.column}>
          <NotesView state={state} theme={theme} onGoTo={(cfi) => context.route.close(cfi)} />
        </div>
      </PageScaffold>
    </div>
  );
}
