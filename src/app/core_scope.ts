import type { Endings } from '../common/async/endings.ts';
import { StateError } from '../common/errors.ts';
import type { HttpCatalogRepository } from '../data/catalog/catalog_repository.ts';
import type { BrowseHistory } from '../data/history/browse_history.ts';
import type { SearchHistory } from '../data/history/search_history.ts';
import type { LearningProfile } from '../data/learning_profile.ts';
import type { HttpBookRepository } from '../data/library/book_repository.ts';
import type { LibraryController } from '../data/library/library_controller.ts';
import type { SessionManager } from '../data/session/session_manager.ts';
import type { AppSettingsController } from '../data/settings/app_settings_controller.ts';
import type { PromptStore } from '../data/settings/prompt_store.ts';
import type { AppUpdateController } from '../data/update/app_update_controller.ts';
import type { DeviceStorage } from '../platform/storage/device_storage.ts';
import type { Pictures } from '../ui/books/pictures.ts';
import type { ViewContext } from '../ui/view_context.ts';
import type { AppEdition } from './edition.ts';

/** The services that the app starts with. The first screen takes these alone, and so loads the code of no others. */
export interface CoreScope extends DeviceStorage {
  readonly edition: AppEdition;
  readonly pictures: Pictures;
  readonly session: SessionManager;
  readonly bookRepository: HttpBookRepository;
  readonly catalogRepository: HttpCatalogRepository;
  readonly library: LibraryController;
  readonly browseHistory: BrowseHistory;
  readonly searchHistory: SearchHistory;
  readonly learningProfile: LearningProfile;
  readonly appSettings: AppSettingsController;
  readonly promptStore: PromptStore;
  /** Only in the reader edition, and only where the build has a number. */
  readonly appUpdate: AppUpdateController | undefined;
  /** Ends what it is given together with these services. */
  readonly endings: Pick<Endings, 'own'>;
}

export const CoreScope = {
  of(context: Pick<ViewContext, 'scope'>): CoreScope {
    const scope = CoreScope.maybeOf(context);
    if (!scope) throw new StateError('在线功能尚未启用');
    return scope;
  },

  /** None before the privacy policy is accepted. */
  maybeOf(context: Pick<ViewContext, 'scope'>): CoreScope | undefined {
    return context.scope as CoreScope | undefined;
  },
};
