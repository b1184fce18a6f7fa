import { afterEach, expect, test, vi } from 'vitest';
import { lost } from '../../../../service/trouble.ts';
import type { AppEdition } from '../../../app/edition.ts';
import { rect } from '../../../common/geometry.ts';
import { whileTimePasses } from '../../../engine/reader/testing/reader_in_tests.ts';
import type { ReaderSelection } from '../../../engine/reader/text/hit_tester.ts';
import type { ReaderSelectionAction } from '../../../engine/settings/reader_options.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import type { NoteEditor } from '../notes/note_editor.ts';
import { ReadingApp } from '../testing/screen_in_tests.ts';
import { SelectionActions } from './selection_actions.ts';

setUpSkia();

const cfi = 'epubcfi(/6/2!/4/4,/1:0,/1:10)';
const rects = [rect(200, 100, 100, 30), rect(20, 130, 50, 30)].map((line) => ({ ...line, direction: 'ltr' as const }));

let app: ReadingApp;
afterEach(() => app.closeScreens());

async function open(edition: AppEdition = 'reader') {
  app = await ReadingApp.start(edition);
  const screen = await app.open({ book: edition === 'reader' ? app.book : app.catalogBook });
  const editors: NoteEditor[] = [];
  const actions = new SelectionActions({ ...screen, services: app.scope, showNoteSheet: (e) => editors.push(e) });
  const paint = vi.spyOn(screen.engine, 'setAnnotationCfis');
  return {
    screen,
    editors,
    /** Gives the toast. */
    async run(action: ReaderSelectionAction, selection: Partial<ReaderSelection> = {}) {
      const whole = { text: 'c1p0 word0', cfi, rects, ranges: [], language: 'fr', ...selection };
      await whileTimePasses(actions.run(action, whole));
      return app.context.toast;
    },
    marked: () => paint.mock.lastCall?.[0],
  };
}

test('excerpts and notes need a place and at most 2000 characters; a refused clipboard is no "Copied"', async () => {
  const { run, editors, screen } = await open();
  const [longest, tooLong] = [2000, 2001].map((count) => ({ text: '😀'.repeat(count) }));
  expect(await run('excerpt', { cfi: undefined })).toMatch(/within one chapter/);
  expect(await run('note', { cfi: undefined })).toMatch(/^Select up to 2,000/);
  expect(await run('excerpt', tooLong)).toMatch(/shorter passage/);
  expect(await run('note', tooLong)).toMatch(/^Select up to 2,000/);
  expect(await run('copy')).toBe('Something went wrong. Try again later.');
  expect(await run('excerpt', longest)).toMatch(/^Excerpt saved to/);
  await run('note', longest);
  expect(editors).toHaveLength(1);
  const saved = await whileTimePasses(app.scope.excerpts.list(screen.reading.bookKey));
  expect(saved).toMatchObject([{ surface: longest!.text, contextCfi: cfi, sourceLang: 'fr' }]);
});

test('a translation opens a card beside all selected lines, by its length', async () => {
  const { run, screen } = await open();
  const kinds = [];
  for (const length of [1, 500, 501]) {
    await run('translate', { text: 'a'.repeat(length), cfi: undefined });
    kinds.push(screen.cards.card!.state.context.hit.kind);
  }
  expect(kinds).toEqual(['sentence', 'sentence', 'paragraph']);
  expect(screen.cards.card!.anchor).toEqual({ x: 20, y: 100, width: 280, height: 60 });
});

test('an excerpt that waits for the connection keeps its line through failed and good reloads', async () => {
  const { run, screen, marked } = await open('catalog');
  const { vocabRepository } = app.scope;
  await whileTimePasses(screen.marks.refresh());
  const list = vi.spyOn(vocabRepository, 'excerptsForBook').mockRejectedValue(new Error('Offline.'));
  app.service.disturb('/api/app/v1/vocab', lost);
  expect(await run('excerpt')).toMatch(/^Excerpt saved on this device/);
  expect(marked()).toEqual([cfi]);
  await whileTimePasses(screen.marks.refresh());
  list.mockResolvedValue([]);
  await whileTimePasses(screen.marks.refresh());
  expect(marked()).toEqual([cfi]);

  list.mockRestore();
  await whileTimePasses(vocabRepository.flushPending());
  await whileTimePasses(screen.marks.refresh());
  const [excerpt] = await whileTimePasses(vocabRepository.excerptsForBook('102'));
  await whileTimePasses(vocabRepository.delete(excerpt!));
  await whileTimePasses(screen.marks.refresh());
  expect(marked()).toEqual([]);
});

test('a note says why it was not saved; a save that outlives its sheet is marked and told', async () => {
  const { run, editors, screen, marked } = await open('catalog');
  await whileTimePasses(screen.marks.refresh());
  await run('note');
  const editor = editors[0]!;
  editor.setBody('A thought');
  app.service.disturb('/api/app/v1/notes', lost);
  expect([await whileTimePasses(editor.save()), editor.problem]).toEqual([false, 'offline']);

  const saves = Promise.all([editor.save(), editor.save()]);
  await run('note');
  expect(editors[1]!.body, 'another note on the passage').toBe('');
  expect(await whileTimePasses(saves)).toEqual([true, false]);
  expect(app.context.toast).toBe('Note saved');
  await vi.waitFor(() => expect(marked()).toEqual([cfi]));
});
