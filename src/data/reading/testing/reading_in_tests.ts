import type { LocalService } from '../../../../service/local_service.ts';
import { FakeDevice } from '../../../platform/testing/fake_device.ts';
import { Faults } from '../../../platform/testing/faults.ts';
import { ServiceConnection } from '../../testing/service_connection.ts';
import type { RoundBook } from '../reading_learning_store.ts';
import { ReadingLearningStore } from '../reading_learning_store.ts';

export interface StoreSetting {
  readonly localOnly?: boolean;
  readonly device?: FakeDevice;
  readonly service?: LocalService;
}

/** A store on a device of its own unless one is given; with `localOnly` as in the edition without a catalogue. */
export function openStore({ localOnly = false, device = new FakeDevice(), service }: StoreSetting = {}) {
  const connection = new ServiceConnection({ device, ...(service && { service }), readerBootstrap: localOnly });
  const { session, client } = connection;
  return { ...connection, store: new ReadingLearningStore({ localOnly, session, storage: device, client }) };
}

/** Another device that is signed in to the same account. */
export function secondDevice({ stored }: FakeDevice): FakeDevice {
  return new FakeDevice(new Faults(), { secrets: new Map(stored.secrets) });
}

export function bookOf(bookKey: string, more: Partial<RoundBook> = {}): RoundBook {
  const serverBookId = bookKey.startsWith('imp_') ? undefined : bookKey;
  return { bookKey, serverBookId, title: '', language: '', level: 0, cefr: '', wordCount: 0, ...more };
}

/** Text of one paragraph of a section. */
export function range(section: number, paragraph: number, start: number, end: number) {
  return { block: `epubcfi(/6/${section * 2}!/4/${paragraph * 2}/1:0)`, start, end };
}
