import { type ReactNode, useLayoutEffect, useState } from 'react';
import type { LanguageContext } from '../common/app_language.ts';
import { Icon, type IconName } from '../ui/controls/icons.tsx';
import { useViewContext } from '../ui/view_context.ts';
import { type AppEdition, appEdition } from './edition.ts';
import styles from './home_shell.module.css';
import type { LearningView, LearningVisit } from './learning_visit.ts';
import { DiscoverHomePage, LearningPage, MePage, ReadingGuideTab, ShelfPage } from './routes.tsx';

type HomeTabName = 'tab-read' | 'tab-shelf' | 'tab-guide' | 'tab-learning' | 'tab-me';

interface LearningLink {
  readonly visit: LearningVisit;
  readonly open: (view: LearningView) => void;
}

interface HomeTab {
  readonly name: HomeTabName;
  readonly icon: IconName;
  readonly label: (context: LanguageContext) => string;
  /** A tab that is not the active one stays mounted, out of sight. */
  readonly page: (
    active: boolean,
    learning: LearningLink,
    hideBar: (hidden: boolean) => void,
    showFirstTab: () => void,
  ) => ReactNode;
}

const readTab: Omit<HomeTab, 'page'> = { name: 'tab-read', icon: 'book', label: ({ tr }) => tr('阅读', 'Read') };
const shelf: HomeTab['page'] = (_, __, hideBar) => <ShelfPage onSelectingChanged={hideBar} />;

const editionTabs: Readonly<Record<AppEdition, readonly HomeTab[]>> = {
  reader: [
    { ...readTab, page: shelf },
    { name: 'tab-guide', icon: 'compass', label: ({ tr }) => tr('推荐', 'Guide'), page: () => <ReadingGuideTab /> },
  ],
  catalog: [
    { ...readTab, page: (active) => <DiscoverHomePage active={active} /> },
    { name: 'tab-shelf', icon: 'shelf', label: ({ tr }) => tr('书架', 'Bookshelf'), page: shelf },
  ],
};

const tabs: readonly HomeTab[] = [
  ...editionTabs[appEdition],
  {
    name: 'tab-learning',
    icon: 'chart',
    label: ({ tr }) => tr('学习', 'Learning'),
    page: (_, { visit }) => <LearningPage visit={visit} />,
  },
  {
    name: 'tab-me',
    icon: 'person',
    label: ({ tr }) => tr('我的', 'Me'),
    page: (active, { open }, _, showFirstTab) => (
      <MePage
        active={active}
        onSignedOut={showFirstTab}
        onOpenRecords={() => open('records')}
        onOpenVocab={() => open('vocab')}
      />
    ),
  },
];

/** The app's first page: its tabs, each keeping its state once it has been shown. */
export function HomeShell() {
  const context = useViewContext();
  const [selected, setSelected] = useState<HomeTabName>('tab-read');
  const [shown, setShown] = useState<readonly HomeTabName[]>([selected]);
  const [visit, setVisit] = useState<LearningVisit>({});
  const [barHidden, setBarHidden] = useState(false);

  useLayoutEffect(() => context.navigator.showTab(selected), [context, selected]);

  const select = (name: HomeTabName, view?: LearningView) => {
    setSelected(name);
    if (name === 'tab-learning') setVisit({ view });
    if (!shown.includes(name)) setShown([...shown, name]);
  };

  return (
    <div className={styles.shell} data-testid="home-shell">
      <main className={styles.pages}>
        {tabs
          .filter(({ name }) => shown.includes(name))
          .map(({ name, page }) => (
            <div key={name} className={styles.page} hidden={name !== selected}>
              {page(name === selected, { visit, open: (view) => select('tab-learning', view) }, setBarHidden, () =>
                select(tabs[0]!.name),
              )}
            </div>
          ))}
      </main>
      <nav className={styles.bar} hidden={barHidden}>
        {tabs.map(({ name, icon, label }) => (
          <button
            key={name}
            type="button"
            aria-current={name === selected ? 'page' : undefined}
            data-testid={name}
            onClick={() => select(name)}
          >
            <Icon name={icon} />
            {label(context)}
          </button>
        ))}
      </nav>
    </div>
  );
}
