import { createContext, type ReactNode, use, useId } from 'react';
import { FilledButton, SecondaryActionButton } from '../controls/buttons.tsx';
import { entrance } from '../entrance.ts';
import { useViewContext, type ViewContext } from '../view_context.ts';
import { type LayerOpener, pushLayer } from './layer_opener.tsx';
import styles from './vuna_dialog.module.css';

const exitDuration = 140;

export interface DialogOptions {
  readonly key?: string;
  /** Absent: the key. */
  readonly routeName?: string;
  /** False where a slip would lose something. Content that must not be left at all also refuses Back itself. */
  readonly tapOutsideCloses?: boolean;
  readonly maxWidth?: number;
}

const TitleIdContext = createContext<string | undefined>(undefined);

/** Opens a dialog; resolves with what `context.route.close` was given, undefined when it was dismissed. */
export function showVunaDialog<R = void>(
  context: LayerOpener,
  build: (context: ViewContext) => ReactNode,
  options: DialogOptions = {},
): Promise<R | undefined> {
  const name = options.routeName ?? options.key ?? 'dialog';
  return pushLayer<R>(context, name, exitDuration, <DialogLayer build={build} options={options} />);
}

interface DialogLayerProps {
  readonly build: (context: ViewContext) => ReactNode;
  readonly options: DialogOptions;
}

export function DialogLayer({ build, options }: DialogLayerProps) {
  const { key, tapOutsideCloses = true, maxWidth = 360 } = options;
  const context = useViewContext();
  const titleId = useId();
  return (
    <div className={styles.layer}>
      <div
        className={styles.barrier}
        data-testid="dialog-barrier"
        onClick={tapOutsideCloses ? () => context.navigator.back() : undefined}
      />
      <div
        className={styles.dialog}
        role="dialog"
        aria-modal="true"
        aria-labelledby={titleId}
        {...entrance}
        data-testid={key}
        style={{ maxWidth }}
      >
        <TitleIdContext value={titleId}>{build(context)}</TitleIdContext>
      </div>
    </div>
  );
}

export interface DialogFrameProps {
  readonly title?: string;
  /** Buttons in a row at the end; several main ones belong into the content. */
  readonly actions?: ReactNode;
  readonly children?: ReactNode;
}

/** The usual inside of a dialog: title, content that scrolls when it is long, actions. */
export function DialogFrame({ title, actions, children }: DialogFrameProps) {
  return (
    <section className={styles.frame}>
      {title !== undefined && <h2 id={use(TitleIdContext)}>{title}</h2>}
      {children !== undefined && <div className={styles.content}>{children}</div>}
      {actions && <div className={styles.actions}>{actions}</div>}
    </section>
  );
}

export interface ConfirmOptions extends DialogOptions {
  readonly title: string;
  readonly text?: string;
  readonly confirmLabel: string;
  readonly danger?: boolean;
  readonly confirmKey?: string;
  readonly cancelKey?: string;
}

/** Asks before something is done; true only when the reader chose to. */
export async function confirmWithDialog(
  context: LayerOpener,
  { title, text, confirmLabel, danger = false, confirmKey, cancelKey, ...options }: ConfirmOptions,
): Promise<boolean> {
  const build = ({ tr, route }: ViewContext) => (
    <DialogFrame
      title={title}
      actions={
        <>
          <SecondaryActionButton label={tr('取消', 'Cancel')} testId={cancelKey} onTap={() => route.close(false)} />
          <FilledButton label={confirmLabel} danger={danger} testId={confirmKey} onTap={() => route.close(true)} />
        </>
      }
    >
      {text}
    </DialogFrame>
  );
  return (await showVunaDialog<boolean>(context, build, options)) ?? false;
}
