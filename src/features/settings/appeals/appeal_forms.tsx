/*
 * Holds the two forms of the appeals page: one files a new appeal, the other adds to an open
 * appeal or withdraws it. The typed text lives in AppealsState, not in the forms, so each
 * keystroke goes through state.edit and comes back with the next render. A form validates before
 * it calls the state, which does not check lengths or formats itself. The outcome of a write is
 * not handled here either: the state holds it, and the page shows it.
 */
import { useState } from 'react';
import type { TranslationAppeal } from '../../../data/translate/translation_appeal.ts';
import type { ContactType } from '../../../data/translate/translation_policy_repository.ts';
import { FilledButton, SecondaryActionButton } from '../../../ui/controls/buttons.tsx';
import { Icon } from '../../../ui/controls/icons.tsx';
import { AccountFormCard, AccountFormHint, AccountInput } from '../../../ui/forms/account_form.tsx';
import { confirmWithDialog } from '../../../ui/layers/vuna_dialog.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import {
  characterCount,
  contactValidation,
  contentValidation,
  longestContact,
  longestContent,
} from './appeal_rules.ts';
import styles from './appeals.module.css';
import type { AppealsState } from './appeals_state.ts';

/** What every text field here takes from the page's state. */
function field(state: AppealsState, name: 'content' | 'contact' | 'supplement', maxLength: number) {
  // The name serves as the key for reading the value, as the key of the change in onChange and as
  // part of the test id, so it must be a key of AppealFields.
  const value = state.fields[name];
  // The text is read-only during a write, because a successful write empties the supplement and
  // would take along whatever was typed meanwhile. The counter takes the text as typed, while
  // validation trims it: nine letters between two blanks show as 11 and are still too short.
  return {
    value,
    maxLength,
    counter: `${characterCount(value)}/${maxLength}`,
    readOnly: state.busy,
    testId: `appeal-${name}`,
    onChange: (text: string) => state.edit({ [name]: text }),
  };
}

export function AppealForm({ state }: { readonly state: AppealsState }) {
  const context = useViewContext();
  const { tr } = context;
  const { content, contact, contactType } = state.fields;
  // Errors are worked out on each render but stay hidden until a submit has been refused, so that
  // nobody is corrected while still typing. From then on they follow the text and vanish once it
  // is valid.
  const [wasRefused, setRefused] = useState(false);
  const contentError = contentValidation(context, content);
  const contactError = contactValidation(context, contactType, contact);
  const submit = () => {
    const isSound = !contentError && !contactError;
    // Set on each attempt, so a sound one also hides the errors again for later edits.
    setRefused(!isSound);
    // Not awaited: the state catches a failed write and keeps it as its error.
    if (isSound) void state.submit();
  };
  // The contact type selects both the keyboard, such as "tel" for a phone number, and the format
  // that the contact must have. Changing the type therefore can make the same contact valid or
  // invalid.
  return (
    <AccountFormCard>
      <h2 className={styles.heading}>{tr('说明情况', 'Explain what happened')}</h2>
      <AccountInput
        {...field(state, 'content', longestContent)}
        label={tr('申诉内容', 'Appeal details')}
        hint={tr(
          '请说明使用场景及需要核实的情况（至少10字）',
          'Describe how you used translation and what should be reviewed (at least 10 characters)',
        )}
        lines={[5, 9]}
        error={wasRefused ? contentError : undefined}
      />
      <label className={styles.select}>
        {tr('联系方式类型（选填）', 'Contact type (optional)')}
        <select
          value={contactType}
          disabled={state.busy}
          data-testid="appeal-contact-type"
          onChange={({ target }) => state.edit({ contactType: target.value as ContactType })}
        >
          <option value="email">{tr('邮箱', 'Email')}</option>
          <option value="phone">{tr('手机号', 'Phone number')}</option>
          <option value="other">{tr('其他', 'Other')}</option>
        </select>
        <Icon name="chevron-down" size={18} />
      </label>
      <AccountInput
        {...field(state, 'contact', longestContact)}
        label={tr('联系方式（选填）', 'Contact details (optional)')}
        helper={tr('仅用于申诉沟通，可不填写', 'Optional. Used only to contact you about this appeal.')}
        inputMode={({ email: 'email', phone: 'tel', other: 'text' } as const)[contactType]}
        error={wasRefused ? contactError : undefined}
      />
      <FilledButton
        label={state.busy ? tr('提交中…', 'Submitting…') : tr('提交申诉', 'Submit appeal')}
        busy={state.busy}
        testId="appeal-submit"
        onTap={submit}
      />
      <AccountFormHint
        text={tr(
          '提交后，可在「我 → 设置 → 帮助与反馈 → 我的申诉」查看申诉记录和处理进度。',
          'Track your appeal under Me → Settings → Help and Feedback → My Appeals.',
        )}
        testId="appeal-records-hint"
      />
      <p className={styles.smallPrint}>
        {tr(
          '同一次暂停仅保留一条进行中的申诉，可随后补充情况。申诉内容和联系方式保留180天。',
          'Each suspension can have one open appeal. You can add details later. Appeal content and contact details are retained for 180 days.',
        )}
      </p>
    </AccountFormCard>
  );
}

export function SupplementForm({
  state,
  appeal,
}: {
  readonly state: AppealsState;
  readonly appeal: TranslationAppeal;
}) {
  const context = useViewContext();
  const { tr } = context;
  const [wasRefused, setRefused] = useState(false);
  // An addition obeys the same limits as the appeal itself, 10 to 2000 characters.
  const error = contentValidation(context, state.fields.supplement);
  const submit = () => {
    setRefused(error !== undefined);
    if (!error) void state.supplement(appeal);
  };
  const withdraw = async () => {
    const confirmed = await confirmWithDialog(context, {
      title: tr('撤回申诉？', 'Withdraw appeal?'),
      text: tr(
        '撤回后工单停止处理，翻译暂停状态不会改变。',
        'Withdrawing closes the appeal. The translation suspension remains in effect.',
      ),
      confirmLabel: tr('确认撤回', 'Withdraw appeal'),
    });
    // The appeal is the one from the render in which the button was tapped, so its version is the
    // one that the reader saw. If the service has moved on since, the state handles the conflict.
    if (confirmed) await state.withdraw(appeal);
  };
  // During a write the withdraw button loses its handler and the other one turns busy, since the
  // state would drop a second write without a word.
  return (
    <AccountFormCard>
      <AccountInput
        {...field(state, 'supplement', longestContent)}
        label={tr('补充说明', 'Additional details')}
        lines={[3, 7]}
        error={wasRefused ? error : undefined}
      />
      <div className={styles.buttons}>
        <SecondaryActionButton
          label={tr('撤回申诉', 'Withdraw appeal')}
          danger
          testId="appeal-withdraw"
          onTap={state.busy ? undefined : withdraw}
        />
        <FilledButton
          label={state.busy ? tr('处理中…', 'Processing…') : tr('提交补充', 'Submit details')}
          busy={state.busy}
          testId="appeal-add-message"
          onTap={submit}
        />
      </div>
    </AccountFormCard>
  );
}
