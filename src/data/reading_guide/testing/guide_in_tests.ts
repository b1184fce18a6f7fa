/*
 * Runs the repository against the service within one process, so that tests cover whole requests
 * and replies without a network. Queries are noted on the way, and the service can be told to lose
 * or alter its replies. A restart carries over the service and what the device has stored, but not
 * the noted queries.
 */
import { createService } from '../../../../service/create_service.ts';
import { succeeded } from '../../../../service/replies.ts';
import { lost } from '../../../../service/trouble.ts';
import { FakeDevice } from '../../../platform/testing/fake_device.ts';
import { HttpClient } from '../../api/http_client.ts';
import { PublicClient } from '../../public/public_client.ts';
import { changed } from '../../public/testing/changed.ts';
import type { ReadingGuideBrowseQuery } from '../guide_query.ts';
import { HttpReadingGuideRepository } from '../reading_guide_repository.ts';

export const browsePath = '/api/public/v1/reading-guide/browse';
export const allBooks: ReadingGuideBrowseQuery = { view: 'books', locale: 'en', sort: 'recommended', limit: 30 };

/** The reading guide of one device, over a service in memory. */
export class GuideInTests {
  readonly repository: HttpReadingGuideRepository;
  /** The query of each request so far. */
  readonly asked: string[] = [];

  constructor(
    readonly service = createService(),
    readonly device = new FakeDevice(),
  ) {
    const http = new HttpClient((request) => {
      // Noted before the service answers, so a request whose reply is lost counts too.
      this.asked.push(new URL(request.url).search.slice(1));
      return service.fetch(request);
    });
    this.repository = new HttpReadingGuideRepository(new PublicClient('http://service.test', http), device.records);
  }

  goOffline(): void {
    this.service.disturb(browsePath, lost, 100);
  }

  changeReplies(changes: Readonly<Record<string, unknown>>, times = 1): void {
    // The service answers first; then its data is altered and wrapped anew as a success.
    this.service.disturb(
      browsePath,
      async (answer) => succeeded(changed((await (await answer()).json()).data, changes)),
      times,
    );
  }

  /** After the writes under way have ended. */
  async restart(): Promise<GuideInTests> {
    // A timer fires after the promise callbacks already queued and those they queue in turn.
    await new Promise((resolve) => setTimeout(resolve));
    return new GuideInTests(this.service, this.device.restart());
  }
}
