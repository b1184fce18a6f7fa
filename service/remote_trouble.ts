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

  readonly order = async (request: Request): Promise<Response> => {
    const order = (await request.json().catch(() => undefined)) as TroubleOrder | undefined;
    const trouble = typeof order?.path === 'string' ? this._troubleOf(order) : undefined;
    if (!trouble) return failed(400, 400, '无法识别的请求');
    if (trouble === 'released') this._held.get(order!.path)?.release();
    else this._service.disturb(order!.path, trouble, order!.times);
    return succeeded();
  };

  private _troubleOf({ trouble, path, status = 500, code = status }: TroubleOrder): Trouble | 'released' | undefined {
    if (trouble === 'held') {
      const held = new Held();
      this._held.set(path, held);
      return held.trouble;
    }
    if (trouble === 'released') return trouble;
    if (trouble === 'refused') return replaced(() => failed(status, code, '服务拒绝了请求'));
    if (trouble === 'garbled') return replaced(() => new Response('<html>Bad gateway</html>', { status: 502 }));
    return { lost, unanswered, repeated }[trouble as 'lost' | 'unanswered' | 'repeated'];
  }
}
