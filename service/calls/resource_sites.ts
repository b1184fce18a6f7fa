import sources from '../content/reading_guide/sites.json' with { type: 'json' };
import type { LocalService } from '../local_service.ts';
import { succeeded } from '../replies.ts';

/** This service doesn't know where its callers are. */
export const siteList = { schema_version: 1, version: '1', region: 'unknown', sources };

export function addResourceSites(service: LocalService): void {
  service.on('GET', '/api/public/v1/resource-sources', () => succeeded(siteList));
}
