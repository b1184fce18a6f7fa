/*
 * Hosts the home view and the phone forms, and slides between them as `state.method` changes. One
 * `SignInState` is created per page and shared by both views. The page measures its ground box and
 * the safe-area insets and reports them to `state.native`, whose layout the home view draws. A
 * view that has been left stays mounted but inert until its slide is over.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { CoreScope } from '../../app/core_scope.ts';
import { safeAreaInsets } from '../../platform/safe_area.ts';
import { PaletteScope } from '../../ui/palette_scope.tsx';
import { useNotifier, useOwned } from '../../ui/use_notifier.ts';
import { useBackHandler, useViewContext } from '../../ui/view_context.ts';
import { FormView } from './form_view.tsx';
import { HomeView } from './home_view.tsx';
import { loginColors } from './login_colors.ts';
import styles from './login_page.module.css';
import { type LoginMethod, SignInState } from './sign_in_state.ts';

/**
 * In milliseconds. The leaving view is unmounted after this time, so a longer slide would be cut
 * off.
 */
const switchDuration = 250;

export interface LoginPageProps {
  /** The signed-in account is to be verified again, so that this device is confirmed. */
  readonly requireCurrentAccount?: boolean;
}

/** The way into an account. Its route closes with `success` or `cancelled`. */
export function LoginPage({ requireCurrentAccount = false }: LoginPageProps) {
  // `LoginViews` is a component of its own so that its hooks run beneath the palette scope; called
  // here, they would see what lies outside it.
  return (
    <PaletteScope colors={loginColors} systemBar={loginColors.pageBackground}>
      <LoginViews requireCurrentAccount={requireCurrentAccount} />
    </PaletteScope>
  );
}

function LoginViews({ requireCurrentAccount }: Required<LoginPageProps>) {
  const context = useViewContext();
  const state = useOwned(() => new SignInState(context, CoreScope.of(context).session, requireCurrentAccount));
  const { method } = state;
  const before = useViewBefore(method);
  const ground = useRef<HTMLDivElement>(null);
  const { top: topInset, bottom: bottomInset } = useNotifier(safeAreaInsets).value;

  useEffect(() => state.start(), [state]);
  // Both outcomes answer `true`, but only the cause `back` leads to `state.close()`.
  useBackHandler((cause) => {
    if (cause === 'back') void state.close();
    return true;
  });
  useLayoutEffect(() => {
    const box = ground.current!;
    const measure = () =>
      state.native.measured({ width: box.clientWidth, height: box.clientHeight, topInset, bottomInset });
    const observer = new ResizeObserver(measure);
    observer.observe(box);
    // The metrics start at 0 by 0, so the size is reported at once. The call is also needed when
    // an inset changes while the box keeps its size. The ground box stays mounted beneath a form,
    // so measuring goes on there too.
    measure();
    return () => observer.disconnect();
  }, [state, topInset, bottomInset]);

  // The current method is looked at first. Going from `sms` to `home` keeps the `sms` form while
  // it slides out; going from `sms` to `password` finds `password`, and the new key replaces the
  // old form at once.
  const form = [method, before].find((view) => view === 'sms' || view === 'password');
  // Without a previous view nothing moves, as when the page first appears.
  const movement = (shows: boolean) => (before === undefined ? undefined : shows ? 'in' : 'out');
  return (
    <div className={styles.page} data-testid="login-page">
      <div ref={ground} className={styles.ground} inert={method !== 'home'} data-moves={movement(method === 'home')}>
        {(method === 'home' || before === 'home') && <HomeView state={state} />}
      </div>
      {form && (
        <div key={form} className={styles.form} inert={method === 'home'} data-moves={movement(method !== 'home')}>
          <FormView state={state} method={form} />
        </div>
      )}
    </div>
  );
}

/** The view that is still sliding out. */
function useViewBefore(method: LoginMethod): LoginMethod | undefined {
  const [views, setViews] = useState<readonly [now: LoginMethod, before?: LoginMethod]>([method]);
  // Setting state during render makes React render again before anything is painted, so the old
  // view doesn't vanish for a frame. The condition keeps this from looping. From `home` to `sms`
  // the state goes from [home] to [sms, home], and after 250 ms to [sms].
  if (views[0] !== method) setViews([method, views[0]]);
  useEffect(() => {
    const timer = setTimeout(() => setViews([method]), switchDuration);
    // A further switch during the slide drops the old timer, so the newer slide gets its full
    // time.
    return () => clearTimeout(timer);
  }, [method]);
  return views[1];
}
