import { type CSSProperties, type ReactNode, type RefObject, useRef, useState } from 'react';
import { IconButton } from '../controls/buttons.tsx';
import { entrance } from '../entrance.ts';
import { PullToRefresh } from '../lists/pull_to_refresh.tsx';
import { useViewContext } from '../view_context.ts';
import styles from './page_scaffold.module.css';
import { WideBody } from './wide_body.tsx';

const wideWidth = 720;

export interface PageScaffoldProps {
  readonly title?: string;
  /** In place of the title's text. */
  readonly titleBlock?: ReactNode;
  /** In the bar, in place of the title. */
  readonly searchField?: ReactNode;
  /** Under the title, staying when the page scrolls. */
  readonly barBottom?: ReactNode;
  /** While the bar offers another way out. */
  readonly hideBack?: boolean;
  readonly actions?: ReactNode;
  readonly bottomBar?: ReactNode;
  /** Pulling the page down calls it and waits for it. */
  readonly onRefresh?: () => Promise<void>;
  readonly padding?: CSSProperties['padding'];
  /** Limits the content to a centred column on wide screens. */
  readonly wide?: boolean;
  /** The element that scrolls the content. */
  readonly scroller?: RefObject<HTMLDivElement | null>;
  readonly testId?: string;
  readonly children: ReactNode;
}

/** The frame of a page: a bar with a way back when there is something to tell in it, and the scrolling content. */
export function PageScaffold(props: PageScaffoldProps) {
  const { title, titleBlock, searchField, barBottom, actions, bottomBar, onRefresh, padding, wide, testId } = props;
  const context = useViewContext();
  const [scrolled, setScrolled] = useState(false);
  const ownScroller = useRef<HTMLDivElement>(null);
  const scroller = props.scroller ?? ownScroller;
  const hasBar = [title, titleBlock, searchField, barBottom].some((part) => part !== undefined);

  let content = <div style={{ padding }}>{props.children}</div>;
  if (wide) content = <WideBody maxWidth={wideWidth}>{content}</WideBody>;
  return (
    <div className={styles.scaffold} data-testid={testId}>
      {hasBar && (
        <header className={styles.bar} data-scrolled={scrolled}>
          <div className={styles.row}>
            <div className={styles.lead}>
              {!context.route.isFirst && !props.hideBack && (
                <IconButton
                  icon="back"
                  tooltip={context.tr('返回', 'Back')}
                  testId="page-back"
                  onTap={() => context.navigator.back()}
                />
              )}
            </div>
            {searchField ? (
              <div className={styles.search}>{searchField}</div>
            ) : (
              (titleBlock ?? <h1 {...entrance}>{title}</h1>)
            )}
            <div className={styles.actions}>{actions}</div>
          </div>
          {barBottom}
        </header>
      )}
      <div
        ref={scroller}
        className={hasBar ? styles.body : `${styles.body} ${styles.barless}`}
        onScroll={(event) => {
          if (event.target === event.currentTarget) setScrolled(event.currentTarget.scrollTop > 0);
        }}
      >
        {onRefresh ? (
          <PullToRefresh scroller={scroller} onRefresh={onRefresh}>
            {content}
          </PullToRefresh>
        ) : (
          content
        )}
      </div>
      {bottomBar && <footer className={styles.bottom}>{bottomBar}</footer>}
    </div>
  );
}
