/** The connection broke; the caller sees what it sees without a network. */
export class ConnectionLost extends TypeError {
  constructor() {
    super('fetch failed');
  }
}

/** What goes wrong with one request. `answer` lets the service handle it, as often as it is called. */
export type Trouble = (answer: () => Promise<Response>, request: Request) => Response | Promise<Response>;

/** The request never arrives. */
export const lost: Trouble = () => {
  throw new ConnectionLost();
};

/** The service does what was asked, but its reply is lost. */
export const unanswered: Trouble = async (answer) => {
  await answer();
  throw new ConnectionLost();
};

/** The request arrives twice; the second reply comes back. */
export const repeated: Trouble = async (answer) => {
  await answer();
  return answer();
};

/** The reply comes only after those to later requests. */
export const late: Trouble = async (answer) => {
  const reply = await answer();
  await new Promise((resolve) => setTimeout(resolve, 2));
  return reply;
};

/** Another reply in place of the service's own, such as a refusal or the page of a gateway. */
export function replaced(reply: () => Response): Trouble {
  return () => reply();
}

/** A reply that waits until it is released, or until its caller gives up. */
export class Held {
  private _arrive = () => {};
  private _release = () => {};
  /** Resolves when the request has come and was handled. */
  readonly arrived = new Promise<void>((resolve) => (this._arrive = resolve));
  private readonly _released = new Promise<void>((resolve) => (this._release = resolve));

  readonly trouble: Trouble = async (answer, request) => {
    const reply = await answer();
    this._arrive();
    await Promise.race([
      this._released,
      new Promise((_, reject) => request.signal.addEventListener('abort', () => reject(request.signal.reason))),
    ]);
    return reply;
  };

  release(): void {
    this._release();
  }
}
