/*
 * Shows whether translation is paused, together with an appeal, the form for a new one or the list
 * of earlier ones. One component serves all three, and its subject together with the loaded state
 * decides which appears. The page owns an AppealsState, loads it on opening and draws everything
 * from it. Further views are the same page pushed again with another subject and a state of its
 * own, so a page underneath has to load again to learn what was done above it.
 */
import { useEffect, useRef } from 'react';
import { apiErrorMessage } from '../../../app/api_error_message.ts';
import { AppScope } from '../../../app/app_scope.ts';
import type { LanguageContext } from '../../../common/app_language.ts';
import { ApiException } from '../../../data/api/api_exception.ts';
import { policyDate, TranslationPause } from '../../../data/translate/translation_pause.ts';
import { FilledButton, IconButton, SecondaryActionButton } from '../../../ui/controls/buttons.tsx';
import { Icon } from '../../../ui/controls/icons.tsx';
import { AccountFormCard, AccountFormHint } from '../../../ui/forms/account_form.tsx';
import { AppCard } from '../../../ui/pages/app_card.tsx';
import { EmptyNote } from '../../../ui/pages/empty_note.tsx';
import { LoadingState } from '../../../ui/pages/loading_state.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { AppealDetails } from './appeal_details.tsx';
import { AppealForm, SupplementForm } from './appeal_forms.tsx';
import { appealStatusLabel } from './appeal_rules.ts';
import styles from './appeals.module.css';
import { AppealsState, type AppealsSubject } from './appeals_state.ts';

/** Whether translation is paused, and the reader's appeals against that. */
export function TranslationAppealsPage(subject: AppealsSubject) {
  const context = useViewContext();
  const { tr } = context;
  const { translationPolicy, session } = AppScope.of(context);
  const state = useOwned(() => new AppealsState(translationPolicy, session, subject));
  const scroller = useRef<HTMLDivElement>(null);
  const { error } = state;
  useEffect(() => void state.load(), [state]);
  // The error stands at the top, while the button that caused it may be far down the form. Without
  // scrolling, a failed submit could look as if nothing had happened.
  useEffect(() => {
    if (error) scroller.current?.scrollTo({ top: 0 });
  }, [error]);

  // Undefined disables both the refresh and the reload button. The function can be handed over
  // bare because load is an arrow function bound to its state.
  const reload = state.busy || state.accountChanged ? undefined : state.load;
  const title =
    subject.restrictionId === undefined ? tr('我的申诉', 'My appeals') : tr('翻译申诉', 'Translation appeal');
  // An error does not replace the content: an earlier status stays visible under it, drafts
  // included. The loading sign appears only while there is no status to show.
  return (
    <PageScaffold
      title={state.appeal ? tr('申诉详情', 'Appeal details') : title}
      actions={<IconButton icon="refresh" tooltip={tr('刷新', 'Refresh')} testId="appeal-refresh" onTap={reload} />}
      padding="8px 16px 24px"
      scroller={scroller}
      wide
    >
      <div className={styles.column} aria-busy={state.loading}>
        {state.accountChanged && (
          <EmptyNote
            text={tr('会话已切换，请返回后重新打开', 'Your account has changed. Go back and reopen this page.')}
            testId="appeal-account-changed"
          />
        )}
        {error !== undefined && (
          <>
            <AccountFormHint error text={describe(context, error)} testId="appeal-error" />
            <SecondaryActionButton label={tr('重新加载', 'Reload')} onTap={reload} />
          </>
        )}
        {state.status ? <Loaded state={state} /> : state.loading && <LoadingState />}
      </div>
    </PageScaffold>
  );
}

/**
 * Only an ApiException carries something that the service said; other errors are presented as a
 * failed connection.
 */
function describe(context: LanguageContext, error: unknown): string {
  return error instanceof ApiException
    ? apiErrorMessage(context, error, 'Could not complete the appeal request. Try again.')
    : context.tr('网络连接失败，请重试', 'Could not connect. Try again.');
}

function Loaded({ state }: { readonly state: AppealsState }) {
  const { tr, navigator, route } = useViewContext();
  const { appeal, restriction, subject } = state;
  // The push resolves when the opened page closes. An appeal may have been filed or withdrawn
  // there, so this page then loads again.
  const open = async (other: AppealsSubject) => {
    await navigator.push('/appeals', () => <TranslationAppealsPage {...other} />);
    await state.load();
  };
  // Opens the form for the same pause on top of the rejected appeal. Once that page closes, this
  // one closes too, so the reader does not come back to the rejected appeal.
  const appealAgain = () => {
    // The page that opened this one loads again when it closes, and must then find the new appeal.
    void navigator.push('/appeals', () => <TranslationAppealsPage restrictionId={restriction?.id} />).then(route.close);
  };
  const isList = subject.appealId === undefined && subject.restrictionId === undefined;
  // Needs the check for undefined: on the list page with no pause in force both ids are undefined,
  // and the form would appear with nothing to appeal against.
  const composes = restriction !== undefined && restriction.id === subject.restrictionId;
  // An appeal takes precedence over both form and list. Appealing again is offered only if the
  // rejected appeal concerns the pause still in force; after an older pause there is nothing left
  // to contest.
  return (
    <>
      <StatusCard state={state} onAppeal={isList ? () => open({ restrictionId: restriction?.id }) : undefined} />
      {appeal && <AppealDetails appeal={appeal} />}
      {appeal?.ongoing && <SupplementForm state={state} appeal={appeal} />}
      {appeal?.status === 'rejected' && appeal.restrictionId === restriction?.id && (
        <FilledButton
          label={tr('补充情况后重新申诉', 'Add details and appeal again')}
          testId="appeal-resubmit"
          onTap={state.busy ? undefined : appealAgain}
        />
      )}
      {!appeal && (composes ? <AppealForm state={state} /> : <AppealList state={state} onOpen={open} />)}
    </>
  );
}

function StatusCard({
  state,
  onAppeal,
}: {
  readonly state: AppealsState;
  /**
   * Undefined on pages for one pause or one appeal, which then show no button for filing.
   */
  readonly onAppeal: (() => void) | undefined;
}) {
  const { tr, isEnglish } = useViewContext();
  const { status, restriction } = state;
  // The text hangs on the restriction in force, not on the status alone, so a lifted pause leaves
  // no old reason behind. The message gets the server's time along with the restriction.
  return (
    <AccountFormCard>
      <h2 className={styles.heading} data-testid="appeal-translation-status">
        {status?.paused ? tr('翻译服务已暂停', 'Translation suspended') : tr('翻译服务正常', 'Translation available')}
      </h2>
      {restriction ? (
        <>
          <p>{new TranslationPause(restriction, status?.serverTime, true).localizedMessage(isEnglish)}</p>
          {restriction.reason && <p>{tr('暂停原因：', 'Suspension reason: ') + restriction.reason}</p>}
          <AccountFormHint
            text={tr('登录、阅读和查看历史记录不受影响。', 'You can still sign in, read and view your history.')}
          />
          {onAppeal && <FilledButton label={tr('提出申诉', 'File an appeal')} testId="appeal-new" onTap={onAppeal} />}
        </>
      ) : (
        <AccountFormHint
          text={tr('恢复后可主动重新翻译。', 'You can try translating again after access is restored.')}
        />
      )}
    </AccountFormCard>
  );
}

interface AppealListProps {
  readonly state: AppealsState;
  /**
   * Receives only an appealId from the list, so the opened page loads that appeal by itself.
   */
  readonly onOpen: (subject: AppealsSubject) => void;
}

function AppealList({ state, onOpen }: AppealListProps) {
  const context = useViewContext();
  const { tr } = context;
  const { list } = state;
  // The first hint concerns a page opened for one pause: it gets here only when that pause is no
  // longer the one in force and no open appeal was found. The note on an empty list waits for a
  // load without error, so that a failure is not mistaken for having no appeals.
  return (
    <>
      {state.subject.restrictionId !== undefined && (
        <AccountFormHint
          text={tr(
            '该次暂停已结束，或暂停状态已更新。请查看当前翻译状态。',
            'This suspension ended or its status changed. Check your current translation status.',
          )}
        />
      )}
      {list.loaded && list.items.length === 0 && state.error === undefined && (
        <EmptyNote text={tr('暂无申诉记录', 'No appeals yet')} />
      )}
      {list.items.map(({ id, status, createdAt }) => (
        <AppCard key={id} radius={12} testId={`appeal-${id}`} onTap={() => onOpen({ appealId: id })}>
          <div className={styles.row}>
            <div>
              <h3>{tr(`申诉 ${id}`, `Appeal ${id}`)}</h3>
              <AccountFormHint
                text={appealStatusLabel(context, status) + (createdAt ? ` · ${policyDate(createdAt)}` : '')}
              />
            </div>
            <Icon name="chevron-right" size={18} />
          </div>
        </AppCard>
      ))}
      {list.hasMore && (
        <SecondaryActionButton
          label={tr('加载更多', 'Load more')}
          busy={list.loadingNext}
          onTap={() => list.loadNext()}
        />
      )}
    </>
  );
}
