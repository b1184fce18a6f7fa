/*
 * Sets up a signed-in session with a fake view context and lets tests work with page states that
 * are never rendered. A test opens a state with open or openForm, or uses enter for a page that
 * the app itself pushed, and closes layers through answer. Pages and dialogs share the navigator
 * of home, so a state made here sees the same stack and toast as the test does. States are
 * disposed when the test finishes.
 */
import type { ReactElement } from 'react';
import { onTestFinished, vi } from 'vitest';
import { failed } from '../../../../service/replies.ts';
import { replaced, type Trouble } from '../../../../service/trouble.ts';
import { FakeViewContext } from '../../../app/testing/fake_view_context.ts';
import type { ChangeNotifier } from '../../../common/change_notifier.ts';
import { fetchIdentities } from '../../../data/session/account_calls.ts';
import { IdentityCoordinator } from '../../../data/sign_in/identity_coordinator.ts';
import { SignInDevice, testPassword } from '../../../data/sign_in/testing/sign_in_in_tests.ts';
import { LocalVocabRepository } from '../../../data/vocab/local_vocab_repository.ts';
import type { ViewContext } from '../../../ui/view_context.ts';
import type { SecurityFormInputs } from '../forms/security_form_state.ts';
import { type IdentityAuthInputs, IdentityAuthState } from '../identity_auth_state.ts';

/**
 * The code is part of the message, so refused(409, 10410) can be recognized by the text 'refused
 * 10410'.
 */
export function refused(status: number, code: number, data?: object): Trouble {
  return replaced(() => failed(status, code, `refused ${code}`, { data }));
}

/** A signed-in app without a screen: the test makes the states of its pages, and answers their dialogs. */
export class AccountApp {
  readonly vocabRepository: LocalVocabRepository;
  readonly home: FakeViewContext;

  /**
   * Private because signing in is asynchronous; signedIn does that first and then passes the
   * finished device.
   */
  private constructor(readonly device: SignInDevice) {
    const { session } = device;
    this.vocabRepository = new LocalVocabRepository(session, device.device);
    this.home = new FakeViewContext('english', { session, edition: 'reader', vocabRepository: this.vocabRepository });
  }

  static async signedIn(options?: Parameters<typeof SignInDevice.signedIn>[0]): Promise<AccountApp> {
    // Keeps debug output out of the test report.
    vi.spyOn(console, 'debug').mockImplementation(() => {});
    return new AccountApp(await SignInDevice.signedIn(options));
  }

  get session() {
    return this.device.session;
  }

  /** As the service keeps it. */
  get account() {
    // Needs a signed-in session, as the user id is taken to be present. Tests may change the
    // returned account to alter what the service answers.
    return this.device.service.accounts.get(this.session.scope.userId!);
  }

  /** Opens a page for a state. */
  open<State extends ChangeNotifier>(create: (context: ViewContext) => State) {
    // The layer is pushed before the state is made, since _mount takes the topmost layer as the
    // state's route. The result promise settles when that page is closed.
    const result = this.home.navigator.push<unknown>('/page', () => null);
    return { state: this._mount(create), result };
  }

  /** Opens a form inside a flow that has begun. */
  async openForm<State extends ChangeNotifier>(Form: new (context: ViewContext, inputs: SecurityFormInputs) => State) {
    const coordinator = new IdentityCoordinator(this.session);
    // The form gets a coordinator that has already begun, as it would inside a running flow. It is
    // returned too, so the test can go on using it.
    await coordinator.begin();
    const identities = await fetchIdentities(this.session);
    return { ...this.open((context) => new Form(context, { coordinator, identities })), coordinator };
  }

  /** Waits for a dialog or page, and closes it. */
  async answer(name: string, result?: unknown): Promise<void> {
    (await this.home.layer(name)).close(result);
  }

  /** Waits for a page that the app opens, and makes its state from what the page was given. */
  async enter<Inputs, State extends ChangeNotifier>(
    name: string,
    Form: new (context: ViewContext, inputs: Inputs) => State,
  ): Promise<State> {
    await this.home.layer(name);
    const { top } = this.home.navigator;
    // Builds the page's element without rendering it and reads its props, so the state gets
    // exactly what the app passed to the page.
    const { props } = top.build!(top) as ReactElement<Inputs>;
    return this._mount((context) => new Form(context, props));
  }

  async verifyByPassword(): Promise<void> {
    const page = await this.enter<IdentityAuthInputs, IdentityAuthState>('/identity-auth', IdentityAuthState);
    // The page is started before its password is entered and submitted.
    await page.start();
    page.edit('password', testPassword);
    await page.submit();
  }

  private _mount<State extends ChangeNotifier>(create: (context: ViewContext) => State): State {
    // The new context inherits from home and overrides just route. That route stays fixed to the
    // page on top now, so closing it later hits this page even if others were opened above.
    const state = create(Object.create(this.home, { route: { value: this.home.navigator.top } }) as ViewContext);
    onTestFinished(() => state.dispose());
    return state;
  }
}
