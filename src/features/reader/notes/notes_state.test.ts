import { beforeEach, expect, test, vi } from 'vitest';
import { LocalBookmarkStore } from '../../../data/notes/local_bookmark_store.ts';
import { AuthTokens } from '../../../data/session/auth_tokens.ts';
import { VocabDraft } from '../../../data/vocab/vocab_draft.ts';
import { whileTimePasses } from '../../../engine/reader/testing/reader_in_tests.ts';
import { ReadingApp, until } from '../testing/screen_in_tests.ts';
import { type NotesOptions, NotesState } from './notes_state.ts';

const bookKey = 'demo';
const cfi = 'epubcfi(/6/2!/4/2,/1:0,/1:5)';
const damaged = new Error('Damaged.');

let app: ReadingApp;
beforeEach(async () => {
  app = await ReadingApp.start();
  const { scope } = app;
  await scope.excerpts.save(bookKey, new VocabDraft({ surface: 'The samovar boiled.', gloss: '茶炊开了' }));
  await scope.notes.add(bookKey, 'Tea again', cfi, 'A Samovar');
  await new LocalBookmarkStore(scope, scope.session).add(bookKey, cfi, '');
});

async function open(options: Partial<NotesOptions> = {}): Promise<NotesState> {
  const state = new NotesState(app.context, { bookKey, showBookmarks: true, ...options });
  await until(() => state.tabs.every((tab) => !state[tab].loading));
  return state;
}

async function answer(deleting: Promise<void>, isSure: boolean | undefined): Promise<void> {
  app.context.navigator.top.close(isSure);
  await whileTimePasses(deleting);
}

test('the first tab is the nearest there is, and a query looks into all that an item shows', async () => {
  expect((await open({ initialTab: 5, showBookmarks: false })).tab).toBe('notes');
  expect((await open({ initialTab: -1 })).tab).toBe('excerpts');
  const state = await open({ initialTab: 5 });
  expect(state.tab).toBe('bookmarks');
  const found = (query: string) => state.tabs.filter((tab) => state[tab].matching(query).length > 0).join();
  expect(['SAMOVAR', '茶炊', 'tea', 'untitled'].map(found)).toEqual([
    'excerpts,notes',
    'excerpts',
    'notes',
    'bookmarks',
  ]);
});

test.each(['excerpts', 'notes', 'bookmarks'] as const)('%s are deleted for good, but only after a yes', async (tab) => {
  const onChanged = vi.fn();
  const state = await open({ onChanged });
  const { id } = state[tab].value![0]!;
  await answer(state.delete(tab, id), undefined);
  expect(state[tab].value).toHaveLength(1);
  await answer(state.delete(tab, id), true);
  expect([state[tab].value, (await open())[tab].value]).toEqual([[], []]);
  expect(onChanged).toHaveBeenCalledOnce();
});

test('what fails is told, and takes nothing from the lists or from an edited text', async () => {
  const { notes, excerpts } = app.scope;
  const state = await open();
  const note = state.notes.value![0]!;
  vi.spyOn(notes, 'remove').mockRejectedValue(damaged);
  await answer(state.delete('notes', note.id), true);
  expect(app.context.toast).toMatch(/delete the note/);

  const editor = state.edit(note);
  editor.setBody('  ');
  expect([await editor.save(), editor.problem]).toEqual([false, 'empty']);
  editor.setBody('Coffee ');
  vi.spyOn(notes, 'update').mockRejectedValueOnce(damaged);
  expect([await editor.save(), editor.problem, editor.body]).toEqual([false, 'failed', 'Coffee ']);

  vi.spyOn(excerpts, 'list').mockRejectedValue(damaged);
  vi.spyOn(notes, 'list').mockRejectedValue(damaged);
  expect(await whileTimePasses(editor.save())).toBe(true);
  await until(() => /load notes/.test(app.context.toast));
  expect([state.notes.value![0]!.body, state.excerpts.value!.length]).toEqual(['Coffee', 1]);

  const late = state.edit(note);
  state.dispose();
  expect(await whileTimePasses(late.save())).toBe(true);
});

test('a form that is opened again while its text is on the way has that text, and keeps what is added to it', async () => {
  const state = await open();
  const note = state.notes.value![0]!;
  let answer = () => {};
  const update = vi.spyOn(app.scope.notes, 'update');
  update.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const editor = state.edit(note);
  editor.setBody('Coffee');
  const saving = editor.save();
  const again = state.edit(note);
  expect(again.body).toBe('Coffee');
  again.setBody('Coffee, black');
  answer();
  await whileTimePasses(saving);
  expect(state.edit(note).body).toBe('Coffee, black');
  await whileTimePasses(again.save());
  expect(state.edit(note).body, 'nothing is kept of what is stored').toBe(note.body);
});

test('what is written in a note that has been deleted elsewhere stays', async () => {
  const { notes } = app.scope;
  const state = await open();
  const editor = state.edit(state.notes.value![0]!);
  await notes.remove(bookKey, state.notes.value![0]!.id);
  editor.setBody('Coffee');
  expect(await whileTimePasses(editor.save())).toBe(true);
  expect(await notes.list(bookKey)).toMatchObject([{ body: 'Coffee', cfi, quote: 'A Samovar' }]);
});

test('under another reader an open question and an open editor change nothing', async () => {
  const state = await open();
  const note = state.notes.value![0]!;
  const [remove, update] = [vi.spyOn(app.scope.notes, 'remove'), vi.spyOn(app.scope.notes, 'update')];
  const deleting = state.delete('notes', note.id);
  state.edit(note).setBody('Half a thought');
  const tokens = AuthTokens.fromJson(app.service.accounts.create('registered', 'account_switched'));
  void app.scope.session.installTokens(tokens, () => {});
  await until(() => !state.isCurrent);
  await answer(deleting, true);
  const editor = state.edit(note);
  expect([editor.body, await editor.save()]).toEqual([note.body, false]);
  expect([remove.mock.calls, update.mock.calls]).toEqual([[], []]);
});
