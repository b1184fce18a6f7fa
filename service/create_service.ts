import { addLegalPages } from './legal_pages.ts';
import { LocalService } from './local_service.ts';

/** The whole local service; each area adds its calls here. */
export function createService(): LocalService {
  const service = new LocalService();
  addLegalPages(service);
  return service;
}
