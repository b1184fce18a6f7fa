/*
 * Checks that the book site page keeps its list and choices on the device and copes with a service
 * or storage that fails. Every test builds a service and a device, then opens one or more page
 * states on them; a second state on the same device stands for opening the page again. The
 * expected notices tell the cases apart: nothing to show, an old list, a list that couldn't be
 * stored, or a damaged stored one.
 */
import { expect, test, vi } from 'vitest';
import { siteList } from '../../../../service/calls/resource_sites.ts';
import { createService } from '../../../../service/create_service.ts';
import { succeeded } from '../../../../service/replies.ts';
import { Held, lost, replaced } from '../../../../service/trouble.ts';
import { HttpClient } from '../../../data/api/http_client.ts';
import { PublicClient } from '../../../data/public/public_client.ts';
import { HttpResourceSourceRepository } from '../../../data/resource_sites/resource_source_repository.ts';
import { FakeDevice } from '../../../platform/testing/fake_device.ts';
import { Faults } from '../../../platform/testing/faults.ts';
import { FindBooksState } from './find_books_state.ts';

const path = '/api/public/v1/resource-sources';

/**
 * The page states share the service and the device's preferences but nothing else, so whatever a
 * second page knows has come from storage or from a new reply. Pass a device to test faulty
 * storage.
 */
function setUp(device = new FakeDevice()) {
  const service = createService();
  const client = new PublicClient('http://service.test', new HttpClient(service.fetch));
  const newPage = () => new FindBooksState(new HttpResourceSourceRepository(client, device.preferences));
  const started = async () => {
    const state = newPage();
    await state.start();
    return state;
  };
  return { service, device, newPage, started };
}

test('the sites and the last choice stay through a lost and a damaged reply', async () => {
  const { service, started } = setUp();
  service.disturb(path, lost);
  const first = await started();
  // Nothing is stored yet, so a lost reply leaves no sites to choose from. The refresh then
  // succeeds and selects the first site.
  expect([first.notice, first.loading, first.selected]).toEqual(['unavailable', false, undefined]);
  await first.refresh();
  expect([first.notice, first.selected?.id]).toEqual([undefined, 'gutenberg']);
  await first.select(first.visible[1]!);

  // One reply arrives with an unknown region, the other is lost. Either way the page falls back on
  // the eight stored sites, calls them stale, and keeps the second site, chosen above.
  for (const trouble of [replaced(() => succeeded({ ...siteList, region: 'moon' })), lost]) {
    service.disturb(path, trouble);
    const later = await started();
    expect([later.notice, later.visible.length, later.selected?.id]).toEqual(['stale', 8, 'standard-ebooks']);
  }
});

test('the stored sites can be chosen while the service is silent, and the choice outlasts its reply', async () => {
  const { service, newPage, started } = setUp();
  // Fills the storage first, so that the next page has sites to show before its own reply arrives.
  await started();
  const held = new Held();
  service.disturb(path, held.trouble);
  const state = newPage();
  const starting = state.start();
  // From here the request is under way but unanswered; the choice has to be made in this gap for
  // the reply to be able to disturb it.
  await held.arrived;
  await state.select(state.visible[2]!);
  held.release();
  await starting;
  // Compares by identity: after the reply, the selected site must be the very object in the list
  // now shown.
  expect(state.selected).toBe(state.visible[2]);
});

test('regional sites are remembered, and hiding the chosen one chooses the first', async () => {
  const { service, started } = setUp();
  service.on('GET', path, () => succeeded({ ...siteList, region: 'mainland' }));
  const first = await started();
  // Regional sites are switched on before choosing, so that the last visible site is one that
  // hiding them removes again.
  await first.setShowRegional(true);
  await first.select(first.visible.at(-1)!);
  const second = await started();
  expect(second.selected?.id).toBe('internet-archive');
  // The chosen site disappears from the visible ones, so the choice falls back to the first
  // instead of pointing at a hidden site.
  await second.setShowRegional(false);
  expect(second.selected?.id).toBe('gutenberg');
});

test('on a full device everything works for this page, and says that it is not kept', async () => {
  // Each of the three steps fails to be stored and replaces the notice with its own, yet its
  // effect holds on this page: the sites load, the second one is selected, and the regional ones
  // are shown.
  const state = await setUp(new FakeDevice(new Faults('stop', 1))).started();
  expect(state.notice).toBe('listNotStored');
  await state.select(state.visible[1]!);
  expect([state.notice, state.selected?.id]).toEqual(['siteNotStored', 'standard-ebooks']);
  await state.setShowRegional(true);
  expect([state.notice, state.showRegional]).toEqual(['regionalNotStored', true]);
});

test('a damaged stored list is named until it has been fetched again', async () => {
  const { service, device, newPage } = setUp();
  // Broken JSON, written before the page state is created, so that the start finds it in storage.
  await device.preferences.set('resource_sources.snapshot.v1', '{"cut');
  const held = new Held();
  service.disturb(path, held.trouble);
  const state = newPage();
  // Not awaited, since it can't finish before the reply is released; the notice has to be seen
  // while the request is still held.
  void state.start();
  await held.arrived;
  expect(state.notice).toBe('storedListInvalid');
  held.release();
  // Polls because the start was not awaited. The fetched list replaces the damaged one, which
  // clears the notice and brings the eight sites.
  await vi.waitFor(() => expect([state.notice, state.visible.length]).toEqual([undefined, 8]));
});
