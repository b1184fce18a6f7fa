import { Icon } from '../controls/icons.tsx';
import { useViewContext } from '../view_context.ts';
import styles from './level_pill.module.css';

export interface LevelPillProps {
  /** The learner's level, as "B1". */
  readonly cefr?: string | undefined;
  /** In place of the level. */
  readonly label?: string;
  readonly onTap: () => void;
  readonly testId: string;
}

/** Names what is chosen, and opens the choice. */
export function LevelPill({ cefr, label, onTap, testId }: LevelPillProps) {
  const { tr } = useViewContext();
  return (
    <button type="button" className={styles.pill} aria-haspopup="dialog" data-testid={testId} onClick={onTap}>
      {label ?? (cefr ? tr(`水平 ${cefr}`, `Level ${cefr}`) : tr('水平', 'Level'))}
      <Icon name="chevron-down" size={18} />
    </button>
  );
}
