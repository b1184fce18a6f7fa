/** How bright the app is, from 0 to 1. */
export interface ScreenBrightnessService {
  /** The system's own value. */
  current(): Promise<number>;
  set(brightness: number): Promise<void>;
  reset(): Promise<void>;
}

/** At its darkest the app must still show the slider that brings the light back. */
const darkest = 0.7;

/** A page can't reach the screen's light. It can only dim itself, with a dark layer over everything. */
export class PluginScreenBrightnessService implements ScreenBrightnessService {
  private _layer: HTMLElement | undefined;

  async current(): Promise<number> {
    return 1;
  }

  async set(brightness: number): Promise<void> {
    if (!this._layer) {
      this._layer = document.body.appendChild(document.createElement('div'));
      this._layer.dataset['testid'] = 'screen-dimmer';
      this._layer.style.cssText = 'position: fixed; inset: 0; z-index: 1; background: black; pointer-events: none';
    }
    this._layer.style.opacity = `${(1 - brightness) * darkest}`;
  }

  async reset(): Promise<void> {
    this._layer?.remove();
    this._layer = undefined;
  }
}

export const screenBrightness: ScreenBrightnessService = new PluginScreenBrightnessService();
