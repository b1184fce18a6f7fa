import type { ReactNode } from 'react';
import { PageScaffold, type PageScaffoldProps } from '../../ui/pages/page_scaffold.tsx';
import { useBackHandler } from '../../ui/view_context.ts';
import styles from './account.module.css';

export interface AccountFrameProps extends Pick<PageScaffoldProps, 'title' | 'testId' | 'onRefresh' | 'children'> {
  /** Back is refused meanwhile: the answer to a request that is out must find its page. */
  readonly busy?: boolean;
}

export function AccountFrame({ busy = false, children, ...page }: AccountFrameProps) {
  useBackHandler(() => busy);
  return (
    <PageScaffold {...page} padding="8px 16px 32px" wide>
      <Stack>{children}</Stack>
    </PageScaffold>
  );
}

/** Cards, hints and buttons under each other, all of the same width. */
export function Stack({ inert, children }: { readonly inert?: boolean; readonly children: ReactNode }) {
  return (
    <div className={styles.stack} inert={inert}>
      {children}
    </div>
  );
}
