import { Component, type ReactNode } from 'react';
import { debugLog, describeError } from '../common/debug_log.ts';
import { VunaGradientButton } from '../ui/controls/buttons.tsx';
import { useViewContext } from '../ui/view_context.ts';
import { StartCard } from './start_card.tsx';

export function StartFailed() {
  const { tr } = useViewContext();
  return (
    <StartCard
      testId="start-failed"
      title={tr('Vuna 遇到问题', 'Something went wrong')}
      actions={<VunaGradientButton label={tr('重试', 'Retry')} onTap={() => location.reload()} testId="start-retry" />}
    />
  );
}

/** Shows a way out when a screen can't be drawn, where React would leave the page empty. */
export class DrawingFailures extends Component<{ readonly children: ReactNode }, { readonly failed: boolean }> {
  override readonly state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown) {
    debugLog(`A screen could not be drawn: ${describeError(error)}`);
  }

  override render() {
    return this.state.failed ? <StartFailed /> : this.props.children;
  }
}
