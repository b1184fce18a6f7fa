import { addGuestSignIn } from './guest_sign_in.ts';
import { addLegalPages } from './legal_pages.ts';
import { LocalService } from './local_service.ts';
import { ServiceState } from './service_state.ts';

/** The whole local service; each area adds its calls here. */
export function createService(state = new ServiceState()): LocalService {
  const service = new LocalService(state);
  addLegalPages(service);
  addGuestSignIn(service);
  return service;
}
