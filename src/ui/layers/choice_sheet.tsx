import { moveFocusByArrows } from '../controls/arrow_keys.ts';
import { Icon } from '../controls/icons.tsx';
import styles from './choice_sheet.module.css';
import type { LayerOpener } from './layer_opener.tsx';
import { showVunaPanelSheet } from './panel_sheet.tsx';

export interface Choice<T> {
  readonly value: T;
  readonly label: string;
  readonly key?: string;
}

export interface ChoiceSheetOptions<T> {
  readonly title: string;
  readonly options: readonly Choice<T>[];
  /** Left out where the options are things to do, of which none is ever the present one. */
  readonly selected?: T | undefined;
  readonly key?: string;
}

/** Resolves with the option that was tapped, also the present one; undefined when the sheet was dismissed. */
export function showChoiceSheet<T>(context: LayerOpener, sheet: ChoiceSheetOptions<T>): Promise<T | undefined> {
  const { title, options, selected, key = 'choice-sheet' } = sheet;
  const isSetting = 'selected' in sheet;
  return showVunaPanelSheet<T>(
    context,
    ({ route }) => (
      <>
        <h2 className={styles.title}>{title}</h2>
        <div
          className={styles.options}
          role={isSetting ? 'radiogroup' : 'group'}
          aria-label={title}
          onKeyDown={moveFocusByArrows}
        >
          {options.map((option, index) => (
            <button
              key={index}
              type="button"
              role={isSetting ? 'radio' : undefined}
              aria-checked={isSetting ? option.value === selected : undefined}
              data-testid={option.key}
              onClick={() => route.close(option.value)}
            >
              {option.label}
              {option.value === selected && <Icon name="check" size={22} />}
            </button>
          ))}
        </div>
      </>
    ),
    { key, label: title, handle: true, maxExtent: 0.7 },
  );
}
