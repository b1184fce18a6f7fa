import { Component, type ReactNode } from 'react';
import { useViewContext } from '../common/view_context.ts';
import { ErrorState } from '../common/widgets/error_state.tsx';
import { PageScaffold } from '../common/widgets/page_scaffold.tsx';

/** Keeps a page that fails, or whose code can't be loaded, from taking the whole app with it. */
export class PageErrorBoundary extends Component<{ readonly children: ReactNode }, { readonly failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    return this.state.failed ? <FailedPage /> : this.props.children;
  }
}

function FailedPage() {
  const { tr } = useViewContext();
  return (
    <PageScaffold title="" testId="failed-page">
      <ErrorState message={tr('页面无法显示', 'This page can’t be shown.')} onRetry={() => location.reload()} />
    </PageScaffold>
  );
}
