const controls = 'button:not([tabindex]), a[href], input, select, textarea, [tabindex="0"]';
/** Such an element counts as the active one for a moment longer. */
const outOfReach = ':disabled, [hidden], [inert]';

/** Keeps the focus within one page, sheet or dialog, also when the control that holds it goes away. */
export class FocusKeeper {
  private _last: HTMLElement | undefined;
  /** Its place among the frame's controls; -1 unless keys led there, since a finger needs no neighbour. */
  private _place = -1;
  /** The frame holds the focus only until `_last` is enabled again. */
  private _waits = false;

  constructor(private readonly _frame: HTMLElement) {}

  /** Takes the focus to where it was last, and watches over it until the returned function is called. */
  hold(): () => void {
    const frame = this._frame;
    const note = () => this._note(document.activeElement as HTMLElement);
    frame.addEventListener('focusin', note);
    frame.addEventListener('keyup', showWhole);
    if (frame.contains(document.activeElement)) note();
    else this._restore();

    let check = 0;
    const changes = new MutationObserver(() => {
      cancelAnimationFrame(check);
      // A screen that knows a better place has its turn first.
      check = requestAnimationFrame(() => this._check());
    });
    changes.observe(frame, { subtree: true, childList: true, attributeFilter: ['disabled', 'hidden', 'inert'] });
    return () => {
      frame.removeEventListener('focusin', note);
      frame.removeEventListener('keyup', showWhole);
      changes.disconnect();
      cancelAnimationFrame(check);
    };
  }

  private get _controls(): HTMLElement[] {
    return [...this._frame.querySelectorAll<HTMLElement>(controls)];
  }

  private _note(element: HTMLElement): void {
    if (element === this._frame && this._waits) return;
    this._last = element === this._frame ? undefined : element;
    this._place = element.matches(':focus-visible') ? this._controls.indexOf(element) : -1;
    this._waits = false;
  }

  private _check(): void {
    const last = this._last;
    // Without a last one: a page's entrance may come late, with its code.
    if (this._waits || !last?.isConnected || last.closest(outOfReach)) this._restore();
  }

  private _restore(): void {
    const { _last: last, _place: place, _frame: frame } = this;
    if (takesFocus(last)) return;
    if (last?.isConnected === false && place >= 0) {
      const all = this._controls;
      const neighbour = [...all.slice(place), ...all.slice(0, place).reverse()].find(takesFocus);
      if (neighbour) return neighbour.scrollIntoView({ block: 'nearest' });
    }
    this._waits = last?.isConnected === true && last.matches(':disabled');
    if (this._waits || !takesFocus(frame.querySelector<HTMLElement>('[data-entrance]'))) takesFocus(frame);
  }
}

function takesFocus(element: HTMLElement | null | undefined): boolean {
  if (!element || element.closest(outOfReach)) return false;
  // A text field would open the phone's keyboard unasked.
  if (element.matches('input:read-write, textarea') && matchMedia('(pointer: coarse)').matches) return false;
  element.focus({ preventScroll: true });
  return element === document.activeElement;
}

/** In a row that scrolls sideways, browsers leave a control where it is as long as any of it shows. */
function showWhole({ key, target }: KeyboardEvent): void {
  if (key === 'Tab') (target as Element).scrollIntoView({ block: 'nearest' });
}
