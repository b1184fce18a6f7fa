import { StartCard } from '../app/start_card.tsx';
import { useViewContext } from '../ui/view_context.ts';

/** Stands while a window with an older version holds on to the data; the start goes on by itself once that closes. */
export function OlderWindow() {
  const { tr } = useViewContext();
  return (
    <StartCard testId="older-window" title={tr('请关闭其他 Vuna 窗口', "Please close Vuna's other windows")}>
      <p>
        {tr(
          '旧版本仍在另一个窗口中运行。关闭它之后，这里会自动继续。',
          'An older version is still open in one of them. Vuna goes on here as soon as it is closed.',
        )}
      </p>
    </StartCard>
  );
}
