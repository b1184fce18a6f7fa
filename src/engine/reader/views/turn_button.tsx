import { UnseenButton } from '../../../ui/controls/unseen_button.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import type { TurnDirection } from '../turn/turn_controller.ts';

interface TurnButtonProps {
  readonly to: TurnDirection;
  readonly view: { turn(direction: TurnDirection): void };
}

export function TurnButton({ to, view }: TurnButtonProps) {
  const { tr } = useViewContext();
  const label = to === 'next' ? tr('下一页', 'Next page') : tr('上一页', 'Previous page');
  return <UnseenButton label={label} onTap={() => view.turn(to)} />;
}
