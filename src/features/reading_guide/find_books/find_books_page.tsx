/*
 * Lets the reader choose a book site and open it with a title or an author's name. The site list
 * and the choice live in a state object that is started once the page is mounted; the query and
 * the opening flag are local to the page. The submit key, the header button and the external
 * browser link run the same function, under one condition, so they can't disagree about when a
 * site may be opened.
 */
import { useEffect, useRef, useState } from 'react';
import { AppScope } from '../../../app/app_scope.ts';
import { FilledButton, IconButton } from '../../../ui/controls/buttons.tsx';
import type { TextElement } from '../../../ui/forms/text_input.tsx';
import { VunaSearchField } from '../../../ui/forms/vuna_search_field.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './find_books.module.css';
import { FindBooksState } from './find_books_state.ts';
import { openSite } from './open_site.ts';
import { SiteList } from './site_list.tsx';

/** Sends the reader to an outside site with a title or an author; the book comes back by import. */
export function FindBooksPage({ initialQuery }: { readonly initialQuery: string }) {
  const context = useViewContext();
  const { tr } = context;
  // The scope may be absent, and then the state is built without a source of sites.
  const state = useOwned(() => new FindBooksState(AppScope.maybeOf(context)?.resourceSources));
  useEffect(() => void state.start(), [state]);
  // The initial query only fills the field at first; a later change of that property doesn't
  // replace what the reader has typed.
  const [query, setQuery] = useState(initialQuery);
  const [opening, setOpening] = useState(false);
  const input = useRef<TextElement>(null);

  const site = state.selected;
  const hasQuery = query.trim() !== '';
  // Needs a chosen site and no opening in progress. A site marked for browsing opens without a
  // query, any other needs one, and spaces alone don't count.
  const canOpen = site !== undefined && !opening && (site.browse || hasQuery);
  const open = async () => {
    // Checked here as well, because the search field calls this on submit whether or not the
    // button is enabled.
    if (!canOpen) return;
    input.current?.blur();
    setOpening(true);
    // The flag is cleared even if opening fails; otherwise the buttons would stay disabled until
    // the page was left. The query is passed on as typed, not trimmed.
    await openSite(context, site, query).finally(() => setOpening(false));
  };

  // Later lines override earlier ones, so a running opening wins over the rest. For a browsing
  // site, "Dracula" in the field gives "Copy and open" and an empty field gives "Open site".
  let action = tr('搜索', 'Search');
  if (site?.browse) action = hasQuery ? tr('复制并打开', 'Copy and open') : tr('打开网站', 'Open site');
  if (opening) action = tr('打开中', 'Opening…');

  // The host is named before anything opens, so the reader sees where the tap leads. Dragging the
  // list takes the focus from the field, which makes room by closing an on-screen keyboard.
  return (
    <div className={styles.page}>
      <header className={styles.header} data-testid="resource-search-header">
        <IconButton
          icon="back"
          tooltip={tr('返回', 'Back')}
          testId="page-back"
          onTap={() => context.navigator.back()}
        />
        <VunaSearchField
          value={query}
          hint={tr('书名或作者', 'Title or author')}
          maxLength={200}
          inputRef={input}
          onChange={setQuery}
          onSubmit={open}
          testId="resource-query"
          clearTestId="resource-clear"
        />
        <FilledButton label={action} onTap={canOpen ? open : undefined} testId="resource-search" />
      </header>
      <div className={styles.destination}>
        <span data-testid="resource-destination">
          {site ? tr(`即将访问：${site.host}`, `Opening ${site.host}`) : tr('请选择资源站', 'Choose a book site')}
        </span>
        <button
          type="button"
          className={styles.link}
          disabled={!canOpen}
          data-testid="resource-external"
          onClick={open}
        >
          {tr('使用外部浏览器打开', 'Open in external browser')}
        </button>
      </div>
      <div className={styles.list} data-testid="resource-list" onTouchMove={() => input.current?.blur()}>
        <SiteList state={state} />
      </div>
    </div>
  );
}
