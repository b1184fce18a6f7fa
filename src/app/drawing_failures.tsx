import { Component, type ReactNode } from 'react';
import { debugLog, describeError } from '../common/debug_log.ts';
import { StartFailed } from './start_failed.tsx';

interface DrawingFailuresProps {
  readonly children: ReactNode;
  /** Absent: the way out of a whole screen. */
  readonly instead?: ReactNode;
}

/** Shows something else when its content can't be drawn, where React would leave the page empty. */
export class DrawingFailures extends Component<DrawingFailuresProps, { readonly failed: boolean }> {
  override readonly state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown) {
    debugLog(`It could not be drawn: ${describeError(error)}`);
  }

  override render() {
    const { children, instead = <StartFailed /> } = this.props;
    return this.state.failed ? instead : children;
  }
}
