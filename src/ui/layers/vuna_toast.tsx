import type { ViewContext } from '../view_context.ts';
import styles from './vuna_toast.module.css';

const shownFor = 1600;
const leastClearance = 88;

export interface ToastOptions {
  readonly key?: string;
  /** CSS pixels above the bottom, for a screen with controls there. */
  readonly bottomClearance?: number;
}

/** The one toast on the screen. */
let current: { readonly owner: VunaToast; readonly remove: () => void } | undefined;

/** A toast that a screen owns, to take it away when the screen goes. */
export class VunaToast {
  show(context: Pick<ViewContext, 'overlay'>, text: string, { key, bottomClearance = 0 }: ToastOptions = {}): void {
    const { overlay } = context;
    if (!overlay) return;
    current?.remove();
    const takeAway = overlay.insert(
      <div
        className={styles.slot}
        style={{ bottom: `max(${Math.max(leastClearance, bottomClearance)}px, var(--toast-clearance, 0px))` }}
      >
        <div className={styles.toast} data-testid={key}>
          {text}
        </div>
      </div>,
    );
    const timer = setTimeout(() => this.dismiss(), shownFor);
    const remove = () => {
      clearTimeout(timer);
      takeAway();
      current = undefined;
    };
    current = { owner: this, remove };
  }

  /** Leaves another owner's toast alone. */
  dismiss(): void {
    if (current?.owner === this) current.remove();
  }
}

/** Shows a short message over everything else; it replaces any other. */
export function showVunaToast(context: Pick<ViewContext, 'overlay'>, text: string, options?: ToastOptions): void {
  new VunaToast().show(context, text, options);
}
