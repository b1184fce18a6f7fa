/*
 * Runs a `ProgressSyncer` against a test service under fake timers and looks at which positions go
 * out, and when. `reading` sets up a signed-in session and a repository that notes each upload.
 * The tests cover the quiet period, going back to a known position, and lost uploads with and
 * without a change of account.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Held, lost } from '../../../service/trouble.ts';
import { ServiceConnection } from '../testing/service_connection.ts';
import { HttpBookRepository } from './book_repository.ts';
import { ProgressSyncer } from './progress_syncer.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});
beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

async function reading() {
  const { service, session, client, device } = new ServiceConnection({ readerBootstrap: false });
  // The session is restored first, as the syncer takes the session's scope when it is constructed.
  await session.restore();
  const sent: string[] = [];
  const repository = new HttpBookRepository(session, device.files, true, client);
  const put = repository.putProgress.bind(repository);
  repository.putProgress = async (id, cfi, percent) => {
    // Noted before the request, so uploads that fail are counted too.
    sent.push(`${cfi} ${percent}`);
    await put(id, cfi, percent);
  };
  const syncer = new ProgressSyncer('101', repository, session);
  return { syncer, sent, service, session, repository };
}

test('sends the last position after 5 s of quiet, and the last one of all at the end', async () => {
  const { syncer, sent } = await reading();
  for (let page = 1; page <= 10; page++) syncer.onRelocate(`/6/${page}`, -1);
  await vi.advanceTimersByTimeAsync(4000);
  // The position already waits, so this doesn't restart the timer: 4 s and 1 s make up the 5 s
  // since page 10 first came. The fraction of -1 is clamped and goes out as 0.
  syncer.onRelocate('/6/10', -1);
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent).toEqual(['/6/10 0']);
  syncer.onRelocate('/6/11', 1);
  await syncer.dispose();
  syncer.onRelocate('/6/12', 1);
  await vi.advanceTimersByTimeAsync(9000);
  expect(sent).toEqual(['/6/10 0', '/6/11 100']);
});

test('a reader who goes back leaves the service with the right position', async () => {
  const { syncer, sent, service } = await reading();
  syncer.onRelocate('/6/1', 0.1);
  await vi.advanceTimersByTimeAsync(5000);
  // Away and back: nothing to tell.
  syncer.onRelocate('/6/2', 0.2);
  syncer.onRelocate('/6/1', 0.1);
  await vi.advanceTimersByTimeAsync(9000);
  expect(sent).toEqual(['/6/1 10']);
  // Back while the other position is on its way.
  const held = new Held();
  service.disturb('/api/app/v1/progress', held.trouble);
  syncer.onRelocate('/6/2', 0.2);
  await vi.advanceTimersByTimeAsync(5000);
  await held.arrived;
  // `/6/1` was the last position sent, but `/6/2` is under way and would replace it, so it has to
  // go out again.
  syncer.onRelocate('/6/1', 0.1);
  held.release();
  await vi.advanceTimersByTimeAsync(9000);
  expect(sent).toEqual(['/6/1 10', '/6/2 20', '/6/1 10']);
  await syncer.dispose();
});

test('a lost position goes out at the end, unless the account has changed', async () => {
  for (const changed of [false, true]) {
    const { syncer, sent, service, session, repository } = await reading();
    service.disturb('/api/app/v1/progress', lost);
    syncer.onRelocate('/6/1', 0.1);
    await vi.advanceTimersByTimeAsync(5000);
    if (changed) {
      service.accounts.revoke(session.scope.userId!);
      await repository.getProgress('101').catch(() => {});
    }
    await syncer.dispose();
    // The lost upload counts as one. Without a change of account, `dispose` sends the position a
    // second time; otherwise the syncer has dropped it.
    expect(sent).toHaveLength(changed ? 1 : 2);
  }
});
