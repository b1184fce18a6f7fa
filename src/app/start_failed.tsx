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
