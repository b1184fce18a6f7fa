/*
 * Lays out the page of one work: cover, titles, author, facts, and buttons to resume or search for
 * it. The measured width of the body decides between one column with the buttons in a bottom bar
 * and two columns with the buttons under the title. The buttons are one component used in both
 * places, which watches the session and the library itself. Resuming and searching are handed to
 * other functions; copying the title is done here.
 */
import { useRef } from 'react';
import { AppScope } from '../../../app/app_scope.ts';
import { openFindBooks } from '../../../app/routes.tsx';
import type { GuideItem } from '../../../data/reading_guide/guide_item.ts';
import type { GuideCategory } from '../../../data/reading_guide/reading_guide_snapshot.ts';
import { copyText } from '../../../platform/clipboard.ts';
import { FilledButton, IconButton, SecondaryActionButton, TextButton } from '../../../ui/controls/buttons.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useNotifier, useSelected } from '../../../ui/use_notifier.ts';
import { useWidth } from '../../../ui/use_width.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { localizedTitle, readingGuideDeviceLocale } from '../guide_locale.ts';
import { WorkCover } from '../reading_guide_cover.tsx';
import { resumableCopies } from '../resumable_books.ts';
import { continueReading } from './continue_reading.tsx';
import styles from './detail.module.css';
import { WorkFacts } from './work_facts.tsx';

/**
 * Compared with the width of the page body in pixels, not with that of the window.
 */
const wideFrom = 840;

export interface ReadingGuideDetailPageProps {
  readonly item: GuideItem;
  readonly categories: readonly GuideCategory[];
  readonly onAuthor: () => void;
}

/** Says why a work is worth reading and how hard it is, and leads to where it can be had. */
export function ReadingGuideDetailPage({ item, categories, onAuthor }: ReadingGuideDetailPageProps) {
  // The author link calls back to whoever opened the page, so this component doesn't need to know
  // how an author's list is reached.
  const context = useViewContext();
  const { tr } = context;
  const body = useRef<HTMLDivElement>(null);
  // The buttons hang on this one value twice, in opposite senses, so they are shown either in the
  // bottom bar or in the head, never in both. A change to one condition needs the same change to
  // the other.
  const wide = useWidth(body) >= wideFrom;
  // A title in the reader's language, shown under the original one; when it is empty or missing,
  // the line is left out.
  const otherTitle = localizedTitle(item, readingGuideDeviceLocale(context));

  // A failed copy is reported with the advice to select the title by hand, so the title has to
  // remain on the page as text. The check for a mounted page comes after the wait, because the
  // reader may have left by then.
  const copyTitle = async () => {
    const text = (await copyText(item.title))
      ? tr('已复制原著书名', 'Original title copied')
      : tr('复制失败，请手动选择书名', "Couldn't copy the title. Select it manually.");
    if (context.mounted) showVunaToast(context, text);
  };
  // The heading carries the work's own language, which can differ from that of the interface, so
  // that screen readers can pronounce the title properly.
  return (
    <PageScaffold
      title={tr('原著导读', 'Book guide')}
      actions={
        <IconButton
          icon="copy"
          size={22}
          tooltip={tr('复制原著书名', 'Copy original title')}
          onTap={copyTitle}
          testId="guide-copy-title"
        />
      }
      bottomBar={
        !wide && (
          <div className={styles.bottomActions} data-testid="guide-detail-bottom-actions">
            <WorkActions item={item} />
          </div>
        )
      }
    >
      <div ref={body} className={styles.body} data-testid="guide-detail-list">
        <div className={wide ? styles.columns : undefined} data-testid={wide ? 'guide-detail-wide-columns' : undefined}>
          <div className={styles.head}>
            <div className={styles.cover}>
              <WorkCover item={item} />
            </div>
            <h2 lang={item.language}>{item.title}</h2>
            {otherTitle && <p>{otherTitle}</p>}
            <TextButton label={`${item.author} ›`} onTap={onAuthor} testId="guide-detail-author" />
            {wide && (
              <div className={styles.stackedActions}>
                <WorkActions item={item} />
              </div>
            )}
          </div>
          <WorkFacts item={item} categories={categories} />
        </div>
      </div>
    </PageScaffold>
  );
}

/**
 * Resuming is offered only where a started copy exists, while the search button is there in either
 * case and becomes the sole action for a work not yet begun.
 */
function WorkActions({ item }: { readonly item: GuideItem }) {
  const context = useViewContext();
  const { tr } = context;
  const { library, session } = AppScope.of(context);
  // Read through the notifier, so a change of account redraws the buttons and the copies are
  // counted for the new user.
  const owner = useNotifier(session).localScope.userId;
  // Reduces the library to a yes or no. Which copies there are doesn't matter here, because they
  // are looked up again on the tap, when the library may have changed since this was drawn.
  const started = useSelected(library, () => resumableCopies(library, owner, item).length > 0);
  // The search is started with the original title, not with the translated one shown below it.
  return (
    <>
      {started && (
        <SecondaryActionButton
          label={tr('继续阅读', 'Continue reading')}
          onTap={() => void continueReading(context, item)}
          testId="guide-open-local"
        />
      )}
      <FilledButton
        label={tr('搜索阅读', 'Search to read')}
        onTap={() => void openFindBooks(context, item.title)}
        testId="guide-find"
      />
    </>
  );
}
