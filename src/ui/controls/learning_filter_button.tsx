import { type Choice, showChoiceSheet } from '../layers/choice_sheet.tsx';
import { useViewContext } from '../view_context.ts';
import { Icon } from './icons.tsx';
import styles from './learning_filter_button.module.css';

export type LearningFilterOption<T> = Choice<T>;

export interface LearningFilterButtonProps<T> {
  readonly buttonKey: string;
  /** The heading of the sheet. */
  readonly title: string;
  readonly label: string;
  /** Undefined is a value like any other, for the option that filters nothing. */
  readonly value: T;
  readonly options: readonly LearningFilterOption<T>[];
  readonly onSelected: (value: T) => void;
}

/** Shows the present choice of a filter, and offers the others in a sheet. */
export function LearningFilterButton<T>(props: LearningFilterButtonProps<T>) {
  const { buttonKey, title, label, value, options, onSelected } = props;
  const context = useViewContext();
  const choose = async () => {
    const chosen = await showChoiceSheet(context, {
      title,
      options: options.map((option) => ({ ...option, value: option })),
      selected: options.find((option) => option.value === value),
    });
    if (chosen && context.mounted) onSelected(chosen.value);
  };
  return (
    <button type="button" className={styles.button} aria-haspopup="dialog" data-testid={buttonKey} onClick={choose}>
      {label}
      <Icon name="chevron-down" size={18} />
    </button>
  );
}
