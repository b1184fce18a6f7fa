import { vi } from 'vitest';
import type { createService } from '../../../../service/create_service.ts';
import type { AppScope } from '../../../app/app_scope.ts';
import type { AppEdition } from '../../../app/edition.ts';
import { startServices } from '../../../app/testing/app_in_tests.ts';
import { FakeViewContext } from '../../../app/testing/fake_view_context.ts';
import { inspectBookImport } from '../../../data/import/inspect_book_import.ts';
import { ShelfBook } from '../../../data/library/shelf_book.ts';
import { passTime, phone } from '../../../engine/reader/testing/reader_in_tests.ts';
import { type ReaderPageProps, ReaderPageState } from '../reader_page_state.ts';
import { loggingDevice } from './device_in_tests.ts';

const words = Array.from({ length: 60 }, (_, i) => `word${i}`).join(' ');
const chapter = (c: number) =>
  `Chapter ${c}\n${Array.from({ length: 30 }, (_, p) => `c${c}p${p} ${words}.\n`).join('')}`;
const story = chapter(1) + chapter(2);

/** The app with one imported book, for tests of the whole reading screen without its views. Needs `setUpSkia`. */
export class ReadingApp {
  readonly context: FakeViewContext;
  /** What the screens have asked of the device. */
  readonly deviceCalls: string[] = [];
  private readonly _screens: ReaderPageState[] = [];

  private constructor(
    readonly scope: AppScope,
    readonly service: ReturnType<typeof createService>,
    readonly book: ShelfBook,
  ) {
    this.context = new FakeViewContext('english', scope);
  }

  /** From here on the clock is made up: `passTime` moves it. */
  static async start(edition: AppEdition = 'reader'): Promise<ReadingApp> {
    const { scope, service } = await startServices(edition);
    const file = { bytes: new Blob([story]), fileName: 'Story.txt' };
    const entry = await scope.library.importFile({ ...file, preview: await inspectBookImport(file) });
    const app = new ReadingApp(scope, service, entry.toShelfBook());
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance'] });
    return app;
  }

  /** The same text as a book of the catalogue, whose notes lie at the service. */
  get catalogBook(): ShelfBook {
    return new ShelfBook({ ...this.book, id: 'srv_102', bookId: '102', imported: false });
  }

  /** Ends when the first page shows or the opening has failed. */
  async open(props: ReaderPageProps = { book: this.book }): Promise<ReaderPageState> {
    const { navigator } = this.context;
    void navigator.push('/reader', () => null);
    const context = Object.assign(Object.create(this.context) as FakeViewContext, { route: navigator.top });
    const platform = { device: loggingDevice(this.deviceCalls), loadTextLibrary: async () => {} };
    const screen = new ReaderPageState(context, props, platform);
    this._screens.push(screen);
    screen.engine.attachViewport(phone, 1);
    screen.start();
    await until(() => screen.opening.phase !== 'opening');
    return screen;
  }

  /** Before the test ends, which looks for what was left of the pages. */
  async closeScreens(): Promise<void> {
    for (const screen of this._screens.splice(0)) screen.dispose();
    await passTime(20);
  }
}

/** Lets work go on, with next to no time on the made-up clock. */
export async function until(isDone: () => boolean): Promise<void> {
  const deadline = Date.now() + 20_000;
  for (let steps = 0; !isDone(); steps++) {
    if (Date.now() > deadline) throw new Error(`It never happened: ${isDone.toString()}`);
    await passTime(steps % 10 === 9 ? 4 : 0);
  }
}
