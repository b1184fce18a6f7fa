import { IconButton } from '../../../ui/controls/buttons.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import type { ReaderPageState } from '../reader_page_state.ts';
import styles from './top_bar.module.css';

export function TopBar({ screen }: { readonly screen: ReaderPageState }) {
  const { tr } = useViewContext();
  return (
    <header className={styles.bar} data-testid="chrome-top">
      <IconButton icon="back" tooltip={tr('返回', 'Back')} testId="chrome-back" onTap={screen.exit} />
      <div className={styles.space} />
      <IconButton
        icon="translate"
        tooltip={tr('翻译与朗读', 'Translation & audio')}
        testId="chrome-translation"
        onTap={() => screen.bars.openPanel('translation')}
      />
    </header>
  );
}
