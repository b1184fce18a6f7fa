import type { LocalService } from './local_service.ts';
import { failed, succeeded } from './replies.ts';
import type { Trouble } from './trouble.ts';
import { Held, lost, repeated, replaced, unanswered } from './trouble.ts';

interface TroubleOrder {
  readonly path: string;
  readonly trouble: 'lost' | 'unanswered' | 'repeated' | 'held' | 'released' | 'refused' | 'garbled';
  readonly times?: number;
  /** For "refused": the HTTP status, and the service's code. */
  readonly status?: number;
  readonly code?: number;
}

/** Takes the troubles that a test in another process orders, as `disturb` does for one beside the service. */
export class RemoteTrouble {
  private readonly _held = new Map<string, Held>();

  constructor(private readonly _service: LocalService) {}

  async order(request: Request): Promise<Response> {
    const order = (await request.json()) as TroubleOrder;
    if (order.trouble === 'released') this._held.get(order.path)?.release();
    else this._service.disturb(order.path, this._troubleOf(order), order.times);
    return succeeded();
  }

  private _troubleOf({ trouble, path, status = 500, code = status }: TroubleOrder): Trouble {
    if (trouble === 'held') {
      const held = new Held();
      this._held.set(path, held);
      return held.trouble;
    }
    if (trouble === 'refused') return replaced(() => failed(status, code, '服务拒绝了请求'));
    if (trouble === 'garbled') return replaced(() => new Response('<html>Bad gateway</html>', { status: 502 }));
    return { lost, unanswered, repeated }[trouble as 'lost' | 'unanswered' | 'repeated'];
  }
}
