import { ErrorState } from '../../ui/pages/error_state.tsx';
import { HomeSkeleton } from './home_skeleton.tsx';

/** What a page shows in place of content that is on its way, or has failed to come. */
export function NothingYet({ loading, onRetry }: { readonly loading: boolean; readonly onRetry: () => unknown }) {
  return loading ? <HomeSkeleton /> : <ErrorState onRetry={() => void onRetry()} retryTestId="error-retry" alone />;
}
