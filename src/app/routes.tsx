import type { ComponentProps, ReactNode } from 'react';
import type { BrowseQuery } from '../data/catalog/browse_query.ts';
import type { ShelfBook } from '../data/library/shelf_book.ts';
import type { ViewContext } from '../ui/view_context.ts';
import { CoreScope } from './core_scope.ts';
import { lazyCall, lazyLayer } from './lazy_call.ts';
import { lazyPage } from './lazy_page.tsx';

// The only place that knows where the features' pages are.
export const ShelfPage = lazyPage(async () => (await import('../features/shelf/shelf_page.tsx')).ShelfPage);
export const showGroupDialog = lazyLayer(
  async () => (await import('../features/shelf/groups/group_dialog.tsx')).showGroupDialog,
);
export const confirmImportedRemove = lazyLayer(
  async () => (await import('../features/shelf/confirm_imported_remove.ts')).confirmImportedRemove,
);
export const confirmAndImportBook = lazyCall(
  async () => (await import('../features/imports/confirm_and_import_book.ts')).confirmAndImportBook,
);
export const startExternalImports = lazyCall(
  async () => (await import('../features/imports/external_import_host.ts')).startExternalImports,
);
export const ReadingGuideTab = lazyPage(
  async () => (await import('../features/reading_guide/reading_guide_tab.tsx')).ReadingGuideTab,
);
export const LearningPage = lazyPage(async () => (await import('../features/learning/learning_page.tsx')).LearningPage);
export const MePage = lazyPage(async () => (await import('../features/me/me_page.tsx')).MePage);
export const PlainReaderPage = lazyPage(
  async () => (await import('../features/reader/plain_reader_page.tsx')).PlainReaderPage,
);
const ReaderPage = lazyPage(async () => (await import('../features/reader/reader_page.tsx')).ReaderPage);

/** Loads the reading screen and the text library ahead of the tap that needs them. */
export async function prepareReader(): Promise<void> {
  await ReaderPage.load();
  await (await import('../skia/load_in_browser.ts')).loadSkiaInBrowser();
}

/** Does the slow part of the dictionary's opening, so that it answers right after a book's first page. */
export async function prepareDictionary(scope: CoreScope): Promise<void> {
  await (await import('./app_scope.ts')).AppScope.of({ scope }).dictRouter.prepare();
}

/** Frees the room that the dictionary's copy takes. The next book to need it makes another. */
export async function removeDictionaryCopy(scope: CoreScope): Promise<void> {
  await (await import('./app_scope.ts')).AppScope.of({ scope }).dictRouter.removeCopy();
}

/** Opens a book at a position, else where its reader left it. Ends when the reading screen has been closed. */
export async function openReader(context: ViewContext, book: ShelfBook, initialCfi?: string): Promise<void> {
  if (CoreScope.of(context).edition === 'reader' && !book.imported) return;
  // Two screens would both count time and store places, and the one below has the older place.
  context.navigator.popThrough('/reader');
  await context.navigator.push('/reader', () => <ReaderPage book={book} initialCfi={initialCfi} />);
}
export const showReadingDetailSheet = lazyLayer(
  async () => (await import('../features/reader/details/reading_detail_sheet.tsx')).showReadingDetailSheet,
);

const NotesPage = lazyPage(async () => (await import('../features/reader/notes/notes_page.tsx')).NotesPage);

/** Shows what the reader has collected in a book. Ends with the place of the item they chose, if they chose one. */
export function openBookNotes(
  { navigator }: Pick<ViewContext, 'navigator'>,
  props: ComponentProps<typeof NotesPage>,
): Promise<string | undefined> {
  return navigator.push<string>('/book-notes', () => <NotesPage {...props} />);
}

export const DiscoverHomePage = lazyPage(
  async () => (await import('../features/catalog/home/discover_home_page.tsx')).DiscoverHomePage,
);
const DiscoverStorePage = lazyPage(
  async () => (await import('../features/catalog/store/discover_store_page.tsx')).DiscoverStorePage,
);
const BrowseTargetPage = lazyPage(
  async () => (await import('../features/catalog/lists/browse_target_page.tsx')).BrowseTargetPage,
);
const BrowsePage = lazyPage(async () => (await import('../features/catalog/lists/browse_page.tsx')).BrowsePage);

/** Nothing opens in the edition without a catalogue. */
async function openCatalogPage(context: ViewContext, name: string, page: ReactNode): Promise<void> {
  if (CoreScope.of(context).edition !== 'reader') await context.navigator.push(name, () => page);
}

export function openStore(context: ViewContext): Promise<void> {
  return openCatalogPage(context, '/bookstore', <DiscoverStorePage />);
}

export function openBrowse(context: ViewContext, query: BrowseQuery): Promise<void> {
  return openCatalogPage(context, '/browse', <BrowseTargetPage query={query} />);
}

export function openAuthorWorks(
  context: ViewContext,
  author: string,
  lang: string | undefined,
  name: string,
): Promise<void> {
  return openCatalogPage(context, '/author-works', <BrowsePage query={{ title: name, lang, author }} />);
}

const BookDetailPage = lazyPage(
  async () => (await import('../features/catalog/book/book_detail_page.tsx')).BookDetailPage,
);
const SearchPage = lazyPage(async () => (await import('../features/catalog/search/search_page.tsx')).SearchPage);
export const rateBook = lazyCall(async () => (await import('../features/catalog/book/rate_book.ts')).rateBook);
export const showRatingPrompt = lazyCall(
  async () => (await import('../features/catalog/book/rating_controls.tsx')).showRatingPrompt,
);

export function openBookDetail(context: ViewContext, bookKey: string): Promise<void> {
  return openCatalogPage(context, `/book/${bookKey}`, <BookDetailPage bookKey={bookKey} />);
}

/** Without a catalogue, books are searched for on the outside sites. */
export function openSearch(context: ViewContext): Promise<void> {
  if (CoreScope.of(context).edition === 'reader') return openFindBooks(context);
  return context.navigator.push('/search', () => <SearchPage />);
}

const FindBooksPage = lazyPage(
  async () => (await import('../features/reading_guide/find_books/find_books_page.tsx')).FindBooksPage,
);

/** Leads to the outside book sites, with a title or an author to search for. */
export function openFindBooks({ navigator }: Pick<ViewContext, 'navigator'>, query = ''): Promise<void> {
  return navigator.push('/find-books', () => <FindBooksPage initialQuery={query} />);
}

const AccountSecurityPage = lazyPage(
  async () => (await import('../features/account/account_security_page.tsx')).AccountSecurityPage,
);
const IdentitySecurityPage = lazyPage(
  async () => (await import('../features/account/identity_security_section.tsx')).IdentitySecurityPage,
);
const LoginDevicesPage = lazyPage(
  async () => (await import('../features/account/devices/login_devices_page.tsx')).LoginDevicesPage,
);

/** `onSignedOut` runs when the account has been deleted. */
export function openAccount({ navigator }: Pick<ViewContext, 'navigator'>, onSignedOut?: () => void): Promise<void> {
  return navigator.push('/account', () => <AccountSecurityPage onSignedOut={onSignedOut} />);
}

export function openLoginDevices({ navigator }: Pick<ViewContext, 'navigator'>): Promise<void> {
  return navigator.push('/login-devices', () => <LoginDevicesPage />);
}

const signIn = () => import('../features/sign_in/entry_points.tsx');
export const openLogin = lazyLayer(async () => (await signIn()).openLogin);
export const ensureRegistered = lazyLayer(async () => (await signIn()).ensureRegistered);
export const ensureVerifiedPhone = async (context: ViewContext) =>
  (await signIn()).ensureVerifiedPhone(context, () =>
    context.navigator.push<boolean>('/bind-phone', () => <IdentitySecurityPage />),
  );
export const showPolicyConsentUpdate = lazyCall(
  async () => (await import('../features/sign_in/policy_update_dialog.tsx')).showPolicyConsentUpdate,
);

export const SettingsPage = lazyPage(async () => (await import('../features/settings/settings_page.tsx')).SettingsPage);
export const TranslationAppealsPage = lazyPage(
  async () => (await import('../features/settings/appeals/appeals_page.tsx')).TranslationAppealsPage,
);
export const showAppUpdateDialog = lazyCall(
  async () => (await import('../features/update/app_update_dialog.tsx')).showAppUpdateDialog,
);
