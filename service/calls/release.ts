import type { LocalService } from '../local_service.ts';
import { succeeded } from '../replies.ts';

/** Knows of no release: whatever build asks is the newest. */
export function addRelease(service: LocalService): void {
  service.on('GET', '/api/app/v1/app/release', () =>
    succeeded({ latest: null, update_available: false, force_update: false }),
  );
}
