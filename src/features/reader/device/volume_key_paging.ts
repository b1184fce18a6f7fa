/*
 * Passes the switch for volume key paging to the host and its `pageFlip` messages back to one
 * handler, with the direction as a string; other messages are ignored.
 */
import { hostChannel, unlessMissing } from '../../../platform/host_channel.ts';

/** The volume keys as keys that turn pages. */
export class VolumeKeyPaging {
  constructor(private readonly _channel = hostChannel('vuna/volume_keys')) {}

  async setEnabled(enabled: boolean): Promise<void> {
    await unlessMissing(this._channel.invoke('setEnabled', { enabled }));
  }

  setHandler(handler: ((direction: string) => void) | undefined): void {
    this._channel.setHandler(
      handler && ((method, args) => (method === 'pageFlip' ? handler(String(args)) : undefined)),
    );
  }
}
