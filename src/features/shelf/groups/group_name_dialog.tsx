import { useState } from 'react';
import { longestGroupName } from '../../../data/library/shelf_groups.ts';
import { FilledButton, SecondaryActionButton } from '../../../ui/controls/buttons.tsx';
import { TextInput } from '../../../ui/forms/text_input.tsx';
import { DialogFrame, showVunaDialog } from '../../../ui/layers/vuna_dialog.tsx';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import styles from './group_dialogs.module.css';

interface GroupNameDialogProps {
  readonly title: string;
  readonly confirmLabel: string;
  readonly hint?: string;
  /** The name so far; an empty answer then leaves it as it is. */
  readonly present?: string;
}

export function askNewGroupName(context: ViewContext): Promise<string | undefined> {
  const { tr } = context;
  return ask(context, {
    title: tr('新建分组', 'New group'),
    confirmLabel: tr('创建', 'Create'),
    hint: tr('1～20 个字', '1–20 characters'),
  });
}

export function askOtherGroupName(context: ViewContext, present: string): Promise<string | undefined> {
  const { tr } = context;
  return ask(context, { title: tr('重命名分组', 'Rename group'), confirmLabel: tr('确定', 'OK'), present });
}

function ask(context: ViewContext, props: GroupNameDialogProps): Promise<string | undefined> {
  return showVunaDialog(context, () => <GroupNameDialog {...props} />, { key: 'group-name-dialog' });
}

function GroupNameDialog({ title, confirmLabel, hint, present }: GroupNameDialogProps) {
  const { tr, route } = useViewContext();
  const [text, setText] = useState(present ?? '');
  const confirm = () => {
    if (text.trim() !== '' || present !== undefined) route.close(text.trim());
  };
  return (
    <DialogFrame
      title={title}
      actions={
        <>
          <SecondaryActionButton label={tr('取消', 'Cancel')} onTap={() => route.close()} />
          <FilledButton label={confirmLabel} testId="group-name-confirm" onTap={confirm} />
        </>
      }
    >
      <label className={styles.name}>
        <TextInput
          autoFocus
          aria-label={title}
          placeholder={hint}
          enterKeyHint="done"
          maxLength={longestGroupName}
          value={text}
          onChange={setText}
          onSubmit={confirm}
          testId="group-name"
        />
        <small>
          {[...text].length}/{longestGroupName}
        </small>
      </label>
    </DialogFrame>
  );
}
