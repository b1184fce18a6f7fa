import { fileURLToPath } from 'node:url';
import { expect } from '@playwright/test';
import type { TouchPoint } from '../testing/touch.ts';

const program = fileURLToPath(new URL('webkit_window.py', import.meta.url));

/** A page in WebKit, driven by the plain WebDriver protocol. Elements are named by the beginning of their test id. */
export class WebKitWindow {
  private constructor(private readonly _session: string) {}

  /** `folder` holds what its pages store; `features` are those that this WebKit leaves out unless asked. */
  static async open(driver: string, folder: string, features: readonly string[]): Promise<WebKitWindow> {
    // Debian's own Python: another one doesn't find the packages.
    const browser = { binary: '/usr/bin/python3', args: [program, folder, ...features] };
    const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': browser } };
    const { sessionId } = await call<{ sessionId: string }>(`${driver}/session`, { capabilities });
    return new WebKitWindow(`${driver}/session/${sessionId}`);
  }

  async close(): Promise<void> {
    await call(this._session, undefined, 'DELETE');
  }

  async goto(url: string): Promise<void> {
    await call(`${this._session}/url`, { url });
  }

  async back(): Promise<void> {
    await call(`${this._session}/back`, {});
  }

  /** What the last such element says; null while there is none. */
  textOf(key: string): Promise<string | null> {
    return this._run((id) => [...document.querySelectorAll(`[data-testid^="${id}"]`)].at(-1)?.textContent ?? null, key);
  }

  /** Presses a button as soon as nothing lies over it. */
  async tap(key: string): Promise<void> {
    const press = (id: string) => {
      const button = [...document.querySelectorAll<HTMLElement>(`[data-testid^="${id}"]`)].find((element) => {
        const { x, y, width, height } = element.getBoundingClientRect();
        return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
      });
      button?.click();
      return button !== undefined;
    };
    await expect.poll(() => this._run(press, key), { message: `A tap on ${key}` }).toBe(true);
  }

  /** Goes down on the page, moves on or rests, and lifts. */
  async press(from: TouchPoint, { to = from, rest = 0 } = {}): Promise<void> {
    const actions = [
      { type: 'pointerMove', ...from },
      { type: 'pointerDown', button: 0 },
      { type: 'pointerMove', duration: to === from ? 0 : 200, ...to },
      { type: 'pause', duration: rest },
      { type: 'pointerUp', button: 0 },
    ];
    await call(`${this._session}/actions`, { actions: [{ type: 'pointer', id: 'mouse', actions }] });
  }

  /** Types into a field. */
  async enter(selector: string, text: string): Promise<void> {
    const element = await call<object>(`${this._session}/element`, { using: 'css selector', value: selector });
    await call(`${this._session}/element/${Object.values(element)[0]}/value`, { text });
  }

  /** Under automation the system's picker closes at once: the page's input gets the path without it. */
  async chooseFile(key: string, path: string): Promise<void> {
    await this._run(() => void (HTMLInputElement.prototype.click = () => {}));
    await this.tap(key);
    await this.enter('input[type=file]', path);
  }

  private _run<R, A extends readonly unknown[]>(script: (...args: A) => R, ...args: A): Promise<R> {
    return call(`${this._session}/execute/sync`, { script: `return (${script})(...arguments)`, args });
  }
}

async function call<R>(url: string, body?: object, method = 'POST'): Promise<R> {
  const reply = await fetch(url, { method, ...(body && { body: JSON.stringify(body) }) });
  const { value } = (await reply.json()) as { value: R & { error?: string; message?: string } };
  if (!reply.ok) throw new Error(`${method} ${url}: ${value.error} ${value.message}`);
  return value;
}
