/*
 * Lays out one appeal as a card: number and status, time of filing, the original text, then the
 * answers and additions in the order in which they are given. It holds no state and only formats
 * what it receives, so a changed appeal shows as soon as the parent renders again.
 */
import type { TranslationAppeal } from '../../../data/translate/translation_appeal.ts';
import { policyDate } from '../../../data/translate/translation_pause.ts';
import { AccountFormCard, AccountFormHint } from '../../../ui/forms/account_form.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { appealStatusLabel } from './appeal_rules.ts';
import styles from './appeals.module.css';

/** An appeal with all that has been said about it since. */
export function AppealDetails({ appeal }: { readonly appeal: TranslationAppeal }) {
  const context = useViewContext();
  const { tr } = context;
  const { id, status, createdAt, content, contact, reply, messages } = appeal;
  // The first reply and the later messages from an admin share this label, so that they read as
  // one voice.
  const response = tr('处理回复', 'Response');
  // Parts without a value are left out. The index can serve as key because Message keeps no state
  // of its own that could end up with another message.
  return (
    <AccountFormCard>
      <div className={styles.row}>
        <h2 className={styles.heading}>{tr(`申诉 ${id}`, `Appeal ${id}`)}</h2>
        <span className={styles.chip}>{appealStatusLabel(context, status)}</span>
      </div>
      {createdAt && <AccountFormHint text={policyDate(createdAt) + tr('（北京时间）', ' (Beijing time)')} />}
      <p className={styles.written} data-testid="appeal-original-content">
        {content}
      </p>
      {contact && <AccountFormHint text={tr('联系方式：', 'Contact: ') + contact} />}
      {reply && <Message label={response} text={reply} testId="appeal-reply" />}
      {messages.map((message, index) => (
        <Message
          key={index}
          label={
            (message.role === 'admin' ? response : tr('补充内容', 'Additional details')) +
            (message.createdAt ? ` · ${policyDate(message.createdAt)}` : '')
          }
          text={message.content}
        />
      ))}
    </AccountFormCard>
  );
}

/**
 * Without a testId the attribute is not rendered; only the first reply gets one.
 */
function Message({ label, text, testId }: { readonly label: string; readonly text: string; readonly testId?: string }) {
  return (
    <section className={styles.message}>
      <h3>{label}</h3>
      <p className={styles.written} data-testid={testId}>
        {text}
      </p>
    </section>
  );
}
