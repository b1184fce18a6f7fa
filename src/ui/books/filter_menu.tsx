import { type FocusEvent, useRef, useState } from 'react';
import { useBackHandler } from '../view_context.ts';
import { FilterBar, type FilterTab } from './filter_bar.tsx';
import { type FilterOption, FilterPanel } from './filter_panel.tsx';
import styles from './filters.module.css';

export interface Filter extends FilterTab {
  readonly options: readonly FilterOption[];
  readonly selected: string | undefined;
  readonly onSelect: (value: string) => void;
}

export interface FilterMenuProps {
  readonly filters: readonly Filter[];
  readonly scrimTestId?: string;
}

/** A filter bar whose panels drop over the page. It stands last in a `PageScaffold`'s `barBottom`. */
export function FilterMenu({ filters, scrimTestId = 'filter-scrim' }: FilterMenuProps) {
  const menu = useRef<HTMLDivElement>(null);
  const [openId, setOpenId] = useState<string>();
  const open = filters.find(({ id }) => id === openId);
  if (openId !== undefined && !open) setOpenId(undefined);

  const close = () => {
    // The focus would leave the page with the option that holds it.
    menu.current?.querySelector<HTMLElement>('[aria-expanded=true]')?.focus();
    setOpenId(undefined);
  };
  useBackHandler(() => {
    close();
    return open !== undefined;
  });
  // The next control lies under the panel.
  const onBlur = ({ currentTarget, relatedTarget: next }: FocusEvent) => {
    if (next instanceof HTMLElement && next.tabIndex >= 0 && !currentTarget.contains(next)) setOpenId(undefined);
  };

  return (
    <div ref={menu} onBlur={onBlur}>
      <FilterBar
        tabs={filters}
        openId={openId}
        onTap={(id) => {
          // Some phones leave the focus, and with it the keyboard, in a search field when a button is tapped.
          if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
          setOpenId(id === openId ? undefined : id);
        }}
      />
      {open && (
        <div className={styles.dropped}>
          <div className={styles.options} role="group" aria-label={open.label}>
            <FilterPanel
              group={open.id}
              options={open.options}
              selected={open.selected}
              onSelect={(value) => {
                close();
                open.onSelect(value);
              }}
            />
          </div>
          <div className={styles.scrim} data-testid={scrimTestId} onClick={close} />
        </div>
      )}
    </div>
  );
}
