/*
 * Frames a block of catalogue content with a translated heading, an optional "More" button and a
 * row or column for the children. The button opens the browse page with the query in `more`;
 * without a query no handler is passed.
 */
import type { ReactNode } from 'react';
import { openBrowse } from '../../app/routes.tsx';
import type { BrowseQuery } from '../../data/catalog/browse_query.ts';
import { catalogHeading } from '../../data/catalog/catalog_labels.ts';
import { SectionHeader } from '../../ui/pages/section_header.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './catalog.module.css';

export interface CatalogSectionProps {
  /** As the service sent it. */
  readonly title: string;
  /** Where its "More" leads. */
  readonly more?: BrowseQuery;
  /** `row` scrolls sideways from edge to edge. */
  readonly layout: 'row' | 'column';
  /**
   * React reads a bare number as pixels. Left out, it sets no inline style and leaves the gap to
   * the stylesheet.
   */
  readonly gap?: number;
  /**
   * Also the stem of the button's id: `home-authors` gives `home-authors-more`.
   */
  readonly testId: string;
  readonly children: ReactNode;
}

/**
 * `layout` is used as a class name, so each of its values needs a class of that name in the
 * stylesheet.
 */
export function CatalogSection({ title, more, layout, gap, testId, children }: CatalogSectionProps) {
  const context = useViewContext();
  return (
    <section className={styles.section} data-testid={testId}>
      <div className={styles.header}>
        <SectionHeader
          title={catalogHeading(context, title)}
          onMore={more && (() => void openBrowse(context, more))}
          moreTestId={`${testId}-more`}
        />
      </div>
      <div className={styles[layout]} style={{ gap }}>
        {children}
      </div>
    </section>
  );
}
