import { Held } from '../../../../service/trouble.ts';
import { HttpCatalogRepository } from '../../../data/catalog/catalog_repository.ts';
import { LearningProfile } from '../../../data/learning_profile.ts';
import { ServiceConnection } from '../../../data/testing/service_connection.ts';

/** A device of the catalogue edition, before it has a session. */
export class CatalogConnection extends ServiceConnection {
  readonly catalogRepository: HttpCatalogRepository;
  readonly learningProfile: LearningProfile;

  constructor() {
    super({ readerBootstrap: false });
    this.catalogRepository = new HttpCatalogRepository(this.session, this.device.preferences, true, this.client);
    this.learningProfile = new LearningProfile(this.device.preferences);
  }

  /** Keeps back the next reply to a call such as "discover/home". */
  hold(call: string): Held {
    const held = new Held();
    this.service.disturb(`/api/app/v1/${call}`, held.trouble);
    return held;
  }

  countOf(call: string): number {
    return this.service.log.filter(({ path }) => path === `/api/app/v1/${call}`).length;
  }
}
