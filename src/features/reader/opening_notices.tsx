import { useEffect, useState } from 'react';
import type { LanguageContext } from '../../common/app_language.ts';
import { Spinner } from '../../ui/controls/buttons.tsx';
import styles from './opening_notices.module.css';

/** In ms. */
const spinnerWait = 400;

/** Shows only after a moment: most books open before anybody could ask what takes so long. */
export function OpeningSpinner() {
  // Turning unseen, it would have the page's thread draw every frame of the opening.
  const [isDue, setDue] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), spinnerWait);
    return () => clearTimeout(timer);
  }, []);
  if (!isDue) return null;
  return (
    <div className={styles.spinner}>
      <Spinner size={28} />
    </div>
  );
}

export function skippedChapterText({ tr }: LanguageContext): string {
  return tr('有一章无法读取，已跳过', 'A chapter could not be read and was skipped');
}
