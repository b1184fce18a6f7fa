/*
 * Opens libraries for tests on fake devices and reads back what the service and the device hold.
 * Both editions go through the same steps: build a LibraryController on the device's storage, bind
 * it to the session, then wait in restored until its content is there. Storage belongs to the
 * FakeDevice, so a second library on the same device, or on a copy from copyOf, finds what the
 * first one stored. The remaining helpers build small books and turn the stored state into plain
 * strings that a test can compare.
 */
import { expect } from 'vitest';
import type { LocalService } from '../../../../service/local_service.ts';
import { pngOfSize } from '../../../common/testing/png_of_size.ts';
import { BookDocument } from '../../../engine/book/book_document.ts';
import { ImageCache } from '../../../platform/storage/image_cache.ts';
import { FakeDevice } from '../../../platform/testing/fake_device.ts';
import { Faults } from '../../../platform/testing/faults.ts';
import { HttpCatalogRepository } from '../../catalog/catalog_repository.ts';
import { inspectBookImport } from '../../import/inspect_book_import.ts';
import type { BookImportChoice } from '../../import/prepare_book_import.ts';
import { epubWith } from '../../import/testing/test_archives.ts';
import { ServiceConnection } from '../../testing/service_connection.ts';
import { pathsOf } from '../book_files.ts';
import { HttpBookRepository } from '../book_repository.ts';
import { LibraryController } from '../library_controller.ts';
import type { UserGuideAssets } from '../user_guide/bundled_user_guide.ts';

const png = pngOfSize(3, 2);

/**
 * The text is also the version, so another text counts as a new guide: from guideOf('A') to
 * guideOf('B') the book is written again, while the cover is compared and left alone. It goes into
 * the page as markup, so it must be valid there.
 */
export function guideOf(text: string): UserGuideAssets {
  const book = epubWith({ 'OEBPS/c1.xhtml': `<html><body><p>${text}</p></body></html>` });
  return { version: text, book: async () => book, cover: async () => png };
}

/** The reader's own edition on a device, restored; nothing of it needs a service. */
export async function openLocalLibrary(
  device: FakeDevice,
  { guide, makeRoom }: { readonly guide?: UserGuideAssets; readonly makeRoom?: () => Promise<void> } = {},
): Promise<LibraryController> {
  // A guide or makeRoom that is undefined takes the default of openLibraryOn.
  return openLibraryOn(new ServiceConnection({ device }), true, guide, makeRoom);
}

/** A library of either edition without its repositories, restored for the session's present owner. */
export async function openLibraryOn(
  { session, device }: Pick<ServiceConnection, 'session' | 'device'>,
  localLibrary: boolean,
  guide = guideOf('How to read'),
  makeRoom = async () => {},
): Promise<LibraryController> {
  const { files, preferences, records } = device;
  const imageCache = new ImageCache(files);
  const library = new LibraryController({ files, preferences, records, guide, imageCache, makeRoom, localLibrary });
  library.bind(session);
  await restored(library);
  return library;
}

/** The catalogue's edition on a device, restored for its account; a new device becomes a guest first. */
export async function openServiceLibrary(service: LocalService, device = new FakeDevice()): Promise<LibraryController> {
  const { session, client } = new ServiceConnection({ service, device, readerBootstrap: false });
  const { files, preferences, records } = device;
  const library = new LibraryController({
    files,
    preferences,
    records,
    guide: guideOf('How to read'),
    imageCache: new ImageCache(files),
    localLibrary: false,
    bookRepository: new HttpBookRepository(session, files, true, client),
    catalogRepository: new HttpCatalogRepository(session, preferences, true, client),
  });
  // Bound before the session is restored, so that the library is in place when the account
  // arrives.
  library.bind(session);
  await session.restore();
  await restored(library);
  return library;
}

/** What the service has of the only account. */
export function knownTo(service: LocalService) {
  type Items = Record<string, { groupId: string; pinnedAt: string | null }>;
  type Shelves = Record<string, { groups: { id: string; name: string }[]; items: Items }>;
  type Progress = Record<string, Record<string, { cfi: string; percent: number; finishedAt: string | null }>>;
  // Undefined until the service has stored a shelf; groups and books then come out empty. With
  // several accounts only the first record would be seen.
  const shelf = Object.values(service.state.area<Shelves>('shelves', () => ({})))[0];
  const progress = Object.values(service.state.area<Progress>('progress', () => ({})))[0] ?? {};
  const names = new Map(shelf?.groups.map(({ id, name }) => [id, name]));
  // Each entry is joined with spaces, and a book without a group leaves its place empty: "101
  // true" is pinned and in no group. Times are reduced to whether they are set, so tests don't
  // depend on the clock.
  return {
    groups: [...names.values()],
    books: Object.entries(shelf?.items ?? {}).map(([id, item]) =>
      [id, names.get(item.groupId), item.pinnedAt !== null].join(' '),
    ),
    progress: Object.entries(progress).map(([id, { cfi, percent, finishedAt }]) =>
      [id, cfi, percent, finishedAt !== null].join(' '),
    ),
  };
}

/** A new device with the session of another one. */
export function deviceOfSameAccount({ stored }: FakeDevice): FakeDevice {
  // Only the secrets are taken over, in a map of their own: the device starts with an empty
  // library, and later changes to one session's storage don't reach the other.
  return new FakeDevice(new Faults(), { preferences: new Map(), files: new Map(), secrets: new Map(stored.secrets) });
}

/**
 * Returns at once if the library is ready. The check and the listener follow each other without a
 * pause, so a restoration can't slip in between; later notifications resolve again without effect.
 */
export async function restored(library: LibraryController): Promise<void> {
  if (library.isRestored) return;
  await new Promise<void>((resolve) => library.addListener(() => library.isRestored && resolve()));
}

/** A device with the same content, on which faults may strike. */
export function copyOf({ stored }: FakeDevice, faults = new Faults()): FakeDevice {
  // The maps are new, so writes and deletions on one device don't show on the other, though the
  // values in them are shared.
  const [preferences, files, secrets] = [new Map(stored.preferences), new Map(stored.files), new Map(stored.secrets)];
  return new FakeDevice(faults, { preferences, files, secrets });
}

/** A sound book with a cover, inspected and ready for the library. */
export async function bookToImport(title: string): Promise<BookImportChoice> {
  // The title is placed in the XML as it is, so it can't contain characters such as & or <. The
  // chapter c1.xhtml is named here but left to epubWith.
  const epub = epubWith({
    'OEBPS/book.opf': `<package><metadata><dc:title>${title}</dc:title></metadata>
      <manifest><item id="a" href="c1.xhtml" media-type="application/xhtml+xml"/>
      <item id="cover" href="c.png" media-type="image/png"/></manifest><spine><itemref idref="a"/></spine></package>`,
    'OEBPS/c.png': png,
  });
  const file = { bytes: new Blob([epub]), fileName: 'a.epub' };
  return { ...file, preview: await inspectBookImport(file) };
}

/** Every listed book opens and has its cover, and no file belongs to none. */
export async function expectSoundFiles(library: LibraryController, { stored }: FakeDevice): Promise<void> {
  const listed = library.books.filter(({ downloaded }) => downloaded);
  // Stored keys begin with the area: a relPath of books/x.epub is found under
  // documents/books/x.epub. A damaged book makes open throw and so fails the test.
  for (const { relPath } of listed) BookDocument.open(stored.files.get(`documents/${relPath}`)!);
  const files = [...stored.files.keys()].filter((key) => key.startsWith('documents/books/'));
  // Comparing the full lists catches both directions: a book or cover that is missing, and a file
  // left behind that no listed book owns.
  expect(files.sort()).toEqual(
    listed
      .flatMap(pathsOf)
      .map((path) => `documents/${path}`)
      .sort(),
  );
}
