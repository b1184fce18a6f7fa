/*
 * Checks how a book's dictionary is opened, offered, downloaded and given up, with the real router
 * and pack store over a test device and service. `openSpanishBook` brings each test to the same
 * start: the session restored, the first opening over and no Spanish pack installed. From there
 * the tests act through `followCard` and `download`, and wait where the outcome comes later.
 */
import { expect, test, vi } from 'vitest';
import { lost } from '../../../service/trouble.ts';
import { FakeViewContext } from '../../app/testing/fake_view_context.ts';
import { ShelfBook } from '../../data/library/shelf_book.ts';
import { PromptStore } from '../../data/settings/prompt_store.ts';
import { ServiceConnection } from '../../data/testing/service_connection.ts';
import { HttpDictPackRepository } from '../../dict/dict_pack_repository.ts';
import { DictPackStore } from '../../dict/dict_pack_store.ts';
import { DictRouter } from '../../dict/dict_router.ts';
import type { HitMessage } from '../../engine/reader/context/hit_message.ts';
import type { ReaderEngine } from '../../engine/reader/reader_engine.ts';
import { BookDictionary } from './book_dictionary.ts';
import { OpenReading } from './open_reading.ts';

async function openSpanishBook() {
  const { session, client, service, device } = new ServiceConnection();
  await session.restore();
  const dictRouter = new DictRouter(device.files);
  const dictPacks = new DictPackStore({
    files: device.files,
    router: dictRouter,
    session,
    repository: new HttpDictPackRepository(session, client),
  });
  const toasts: string[] = [];
  const reading = new OpenReading(
    {} as ReaderEngine,
    new ShelfBook({ lang: 'es-MX' }),
    { byId: () => undefined, byBookId: () => undefined },
    { isCurrent: true, check() {} },
    new FakeViewContext('english'),
    (text) => toasts.push(text),
  );
  // The spy still runs the real method; it is there to count the openings and to give access to
  // their promises.
  const opens = vi.spyOn(dictRouter, 'openForLanguage');
  const promptStore = new PromptStore(device.preferences);
  const dictionary = new BookDictionary(reading, { dictRouter, dictPacks, promptStore });
  const opened = () => vi.waitFor(() => expect(dictionary.isOpening).toBe(false), 5000);
  dictionary.followText();
  // The first opening is still under way, and until it ends nothing is offered.
  expect(dictionary.offersPack).toBe(false);
  await opened();
  return { dictionary, dictPacks, service, device, toasts, opens, opened };
}

test('the offered pack is bound once it is installed, and stays the same under further news of the store', async () => {
  const { dictionary, dictPacks, opens, opened } = await openSpanishBook();
  // The book says `es-MX`, but the dictionary goes by `es`.
  expect([dictionary.language, dictionary.offersPack]).toEqual(['es', true]);
  await dictionary.download();
  await opened();
  expect(await dictionary.service!.lookup('casa')).toBeDefined();
  await dictPacks.refresh();
  // One opening at the start and one after the download; the refresh adds no third.
  expect([opens.mock.calls.length, dictionary.offersPack]).toEqual([2, false]);

  const { service } = dictionary;
  // A card's language takes over at once, with no service until its dictionary is open. When the
  // card goes, the book's own service is back without a wait.
  dictionary.followCard({ language: 'fr' } as HitMessage);
  expect([dictionary.language, dictionary.service]).toEqual(['fr', undefined]);
  dictionary.followCard(undefined);
  expect(dictionary.service).toBe(service);
  // The opening for the French card ends after the card has gone, and its late result must not
  // displace the Spanish service.
  await opens.mock.results.at(-1)!.value;
  expect([dictionary.language, dictionary.service]).toEqual(['es', service]);
});

test('the offer waits behind a card, goes although the device refuses to store that, and a failure is told', async () => {
  const { dictionary, service, device, toasts } = await openSpanishBook();
  // The card is in the book's own language, so it is the card itself that holds the offer back.
  dictionary.followCard({ language: 'es' } as HitMessage);
  expect(dictionary.offersPack).toBe(false);
  dictionary.followCard(undefined);
  expect(dictionary.offersPack).toBe(true);

  // Both the storing and the download fail from here on. The offer goes all the same, and the one
  // toast is about the download.
  vi.spyOn(device.preferences, 'set').mockRejectedValue(new Error('refused'));
  service.disturb('/api/app/v1/dict-packs/es/file', lost);
  await dictionary.download();
  expect([dictionary.offersPack, toasts]).toEqual([false, ['Download failed. Try again.']]);
});

test('a dictionary that failed to open gets another try with the next card, one that is not there does not', async () => {
  const { dictionary, opens, opened } = await openSpanishBook();
  // `mockClear` drops the opening of the setup from the count. The rejection holds for one call,
  // after which the real method runs again.
  opens.mockClear().mockRejectedValueOnce(new Error('The connection is lost.'));
  // The first card's opening fails, the second card tries again and finds no French dictionary,
  // and the third leaves it at that.
  for (const tries of [1, 2, 2]) {
    dictionary.followCard({ language: 'fr' } as HitMessage);
    await opened();
    expect(opens).toHaveBeenCalledTimes(tries);
  }
});

test('a pack that proves damaged is gone, and the reader is told why', async () => {
  const { dictionary, device, toasts } = await openSpanishBook();
  // Plain text under the name of a pack: the file is found but cannot be used as a database.
  await device.files.write('support', 'dict/fr.sqlite', 'What is left of a pack.');
  dictionary.followCard({ language: 'fr' } as HitMessage);
  await vi.waitFor(() => expect(toasts).toEqual(['The dictionary file is incomplete or in another language.']), 5000);
  expect(dictionary.pack.installed).toBe(false);
});
