/*
 * Starts a gallery of the app's interface parts, with files in memory in place of device storage.
 * The contents page lists the entries of `pages` and pushes the tapped one on the navigator.
 * Set-up runs from top to bottom at module level: theme, safe area, painted covers, preferences,
 * then the first render. The covers and the image cache share one `MemoryFiles`.
 */
import { type ReactNode, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { AppFrame } from '../../src/app/app_frame.tsx';
import { measureSafeArea } from '../../src/platform/safe_area.ts';
import { ImageCache } from '../../src/platform/storage/image_cache.ts';
import { MemoryFiles } from '../../src/platform/storage/memory_files.ts';
import { StoredPreferences } from '../../src/platform/storage/stored_preferences.ts';
import { AppLanguageController } from '../../src/ui/app_language_controller.ts';
import { AppLanguageHost } from '../../src/ui/app_language_scope.tsx';
import { Pictures, PicturesContext } from '../../src/ui/books/pictures.ts';
import { PageScaffold } from '../../src/ui/pages/page_scaffold.tsx';
import { SettingsGroup, SettingsTile } from '../../src/ui/pages/settings_group.tsx';
import { installTheme } from '../../src/ui/theme.ts';
import { useViewContext } from '../../src/ui/view_context.ts';
import { BookListsPage } from './gallery_books.tsx';
import { ChartsPage } from './gallery_charts.tsx';
import { CoversPage, paintCovers } from './gallery_covers.tsx';
import { ElementsPage } from './gallery_elements.tsx';
import { InputsPage, PagingPage } from './gallery_inputs.tsx';
import { LayersPage } from './gallery_layers.tsx';

/**
 * A key is the tile's title, the end of its test id and the name pushed on the navigator. The
 * values are functions, so a page is built when it is opened.
 */
const pages: Readonly<Record<string, () => ReactNode>> = {
  elements: () => <ElementsPage />,
  covers: () => <CoversPage />,
  charts: () => <ChartsPage />,
  layers: () => <LayersPage />,
  inputs: () => <InputsPage />,
  paging: () => <PagingPage />,
  books: () => <BookListsPage />,
};

function Contents() {
  const { navigator } = useViewContext();
  // Counts taps and is not lowered on the way back, so a test can tell that the contents page kept
  // its state.
  const [opened, setOpened] = useState(0);
  return (
    <PageScaffold title="Gallery" padding={16} wide>
      <SettingsGroup>
        {Object.entries(pages).map(([name, build]) => (
          <SettingsTile
            key={name}
            title={name}
            testId={`open-${name}`}
            onTap={() => {
              setOpened((last) => last + 1);
              void navigator.push(name, build);
            }}
          />
        ))}
        <SettingsTile title="Pages opened" value={String(opened)} testId="opened" />
      </SettingsGroup>
    </PageScaffold>
  );
}

installTheme();
measureSafeArea();
const files = new MemoryFiles();
// Awaited before the render, so that pages find the cover files from their first look.
await paintCovers(files);
/**
 * The mere presence of the parameter counts: `?full=0` refuses writes as well.
 */
const refuseWrites = new URLSearchParams(location.search).has('full');
/**
 * Without `full` the callback resolves and stores nothing, so a reload starts again from the empty
 * list.
 */
const preferences = new StoredPreferences([], async () => {
  if (refuseWrites) throw new Error('The device is full.');
});
createRoot(document.getElementById('root')!).render(
  <AppLanguageHost controller={new AppLanguageController(preferences)}>
    <PicturesContext value={new Pictures(files, new ImageCache(files))}>
      <AppFrame>
        <Contents />
      </AppFrame>
    </PicturesContext>
  </AppLanguageHost>,
);
