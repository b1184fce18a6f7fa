/*
 * Chooses between the online guide and a page that points to other ways of finding books,
 * depending on whether the app's scope has a repository. For the guide it also builds the links
 * that the home view and the browse page share: one pushes the browse page, the other a work's
 * detail page.
 */
import { AppScope } from '../../app/app_scope.ts';
import { openFindBooks } from '../../app/routes.tsx';
import type { HttpReadingGuideRepository } from '../../data/reading_guide/reading_guide_repository.ts';
import { SecondaryActionButton } from '../../ui/controls/buttons.tsx';
import { Icon } from '../../ui/controls/icons.tsx';
import { PageScaffold } from '../../ui/pages/page_scaffold.tsx';
import { type AppNavigator, useViewContext } from '../../ui/view_context.ts';
import { GuideBrowseView } from './browse/guide_browse_view.tsx';
import { ReadingGuideDetailPage } from './detail/reading_guide_detail_page.tsx';
import styles from './guide.module.css';
import type { GuideLinks } from './guide_links.ts';
import { GuideHomeView } from './home/guide_home_view.tsx';

export function ReadingGuideTab() {
  const context = useViewContext();
  const { tr } = context;
  // A missing scope and a scope without the repository both lead to the offline page.
  const repository = AppScope.maybeOf(context)?.readingGuide;
  if (repository) return <GuideHomeView repository={repository} links={guideLinks(context.navigator, repository)} />;
  return (
    <PageScaffold title={tr('推荐', 'Recommendations')} wide>
      <div className={styles.empty}>
        <Icon name="compass" size={40} />
        <h2 data-testid="guide-offline">{tr('在线推荐尚未启用', 'Online recommendations are unavailable')}</h2>
        <p>
          {tr(
            '可先到资源站搜索书名，或在阅读页导入本地书籍。',
            'Search a book site or import a local book from the Reading tab.',
          )}
        </p>
        <SecondaryActionButton
          label={tr('去资源站找书', 'Browse book sites')}
          onTap={() => void openFindBooks(context)}
          testId="guide-offline-find"
        />
      </div>
    </PageScaffold>
  );
}

function guideLinks(navigator: AppNavigator, repository: HttpReadingGuideRepository): GuideLinks {
  // Named before it is returned, because both functions refer to it: `browse` hands the object to
  // the page it opens, and `open` calls `browse` for an author.
  const links: GuideLinks = {
    browse(from, options = {}) {
      // Read at the tap, outside the page's builder, so the browse page receives the language and
      // publication that were in effect when it was opened.
      const opener = { language: from.effectiveLanguage, publication: from.list.publication };
      void navigator.push('/reading-guide', () => <GuideBrowseView {...{ repository, links, options, opener }} />);
    },

    open(from, item) {
      // The `!` is a precondition: a work may be opened only from a list whose publication is
      // loaded, otherwise the destructuring throws.
      const { categories, authors } = from.list.publication!;
      // Prefers the original name from the publication's authors and falls back to the name on the
      // item, as when the map lacks the id. The id is the item's in both cases.
      const author = { id: item.authorId, name: authors.get(item.authorId)?.nameOrig ?? item.author };
      void navigator.push('/reading-guide/work', () => (
        <ReadingGuideDetailPage item={item} categories={categories} onAuthor={() => links.browse(from, { author })} />
      ));
    },
  };
  return links;
}
