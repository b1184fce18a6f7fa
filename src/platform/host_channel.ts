import { setFullscreen } from './fullscreen.ts';
import { answerFileImport, followOpenedFiles } from './handed_over_files.ts';

/** What a native app around this page puts into it as `vunaHost`, when there is one. */
export interface NativeHost {
  invoke(channel: string, method: string, args?: unknown): Promise<unknown>;
  /** The host's own calls arrive here. */
  onCall: ((channel: string, method: string, args?: unknown) => Promise<unknown>) | undefined;
}

declare global {
  interface Window {
    vunaHost?: NativeHost;
  }
}

/** Nothing on this device answers the channel; callers go on without it. */
export class MissingHostError extends Error {
  override readonly name = 'MissingHostError';
}

/** The host's answer; none where nobody answers. */
export function unlessMissing(call: Promise<unknown>): Promise<unknown> {
  return call.catch((error: unknown) => {
    if (!(error instanceof MissingHostError)) throw error;
  });
}

export type HostCallHandler = (method: string, args: unknown) => unknown;

/** A named line to what only a native app can do. */
export interface HostChannel {
  /** Rejects with `MissingHostError` where nobody answers. */
  invoke(method: string, args?: unknown): Promise<unknown>;
  /** Calls from the host's side; a channel has one handler. */
  setHandler(handler: HostCallHandler | undefined): void;
}

/** What a browser can do in the place of a native app. Volume keys never reach a page. */
const browserHost: Record<string, HostCallHandler | undefined> = {
  'vuna/file_import': answerFileImport,
  'vuna/reader_system_ui': (_, args) => setFullscreen((args as { visible?: boolean | null }).visible === false),
};

/** What the browser tells by itself, as a native app would. */
const browserCalls: Record<string, ((handler: HostCallHandler) => void) | undefined> = {
  'vuna/file_import': (handler) => followOpenedFiles(() => handler('filesAvailable', undefined)),
};

const handlers = new Map<string, HostCallHandler>();

export function hostChannel(channel: string): HostChannel {
  return {
    async invoke(method, args) {
      const host = window.vunaHost;
      if (host) return host.invoke(channel, method, args);
      const answer = browserHost[channel];
      if (!answer) throw new MissingHostError(`Nothing here answers "${channel}".`);
      return answer(method, args);
    },
    setHandler(handler) {
      if (handler) handlers.set(channel, handler);
      else handlers.delete(channel);
      if (window.vunaHost) window.vunaHost.onCall = async (name, method, args) => handlers.get(name)?.(method, args);
      else if (handler) browserCalls[channel]?.(handler);
    },
  };
}
