import type { LanguageContext } from '../../common/app_language.ts';
import { Icon } from '../controls/icons.tsx';
import { useViewContext } from '../view_context.ts';
import styles from './rating_choice_row.module.css';

export const ratingKinds = ['good', 'fair', 'poor'] as const;
export type RatingKind = (typeof ratingKinds)[number];

/** What is no kind of rating stays as it is. */
export function ratingLabel({ tr }: LanguageContext, kind: string): string {
  if (kind === 'good') return tr('推荐', 'Recommend');
  if (kind === 'fair') return tr('一般', 'Okay');
  return kind === 'poor' ? tr('不行', 'Poor') : kind;
}

export function ratingHint({ tr }: LanguageContext): string {
  return tr('读到 30% 后可以评价', 'You can rate this book after reading 30%.');
}

export interface RatingChoiceRowProps {
  readonly selected?: string | undefined;
  readonly enabled?: boolean;
  readonly onRate: (kind: RatingKind) => void;
  readonly large?: boolean;
  /** A bare face beside its label, instead of a round one above it. */
  readonly compact?: boolean;
  /** Keeps its look, but takes no tap. */
  readonly busy?: boolean;
}

/** The three faces with which a reader rates a book. */
export function RatingChoiceRow(props: RatingChoiceRowProps) {
  const { selected, enabled = true, onRate, large = false, compact = false, busy = false } = props;
  const context = useViewContext();
  return (
    <div className={styles.row} data-large={large} data-compact={compact} aria-busy={busy}>
      {ratingKinds.map((kind) => (
        <button
          key={kind}
          type="button"
          className={styles.choice}
          aria-pressed={kind === selected}
          disabled={!enabled}
          data-testid={`detail-rate-${kind}`}
          onClick={busy ? undefined : () => onRate(kind)}
        >
          {compact ? <BareFace kind={kind} /> : <Icon name={faceIcons[kind]} size={large ? 28 : 22} />}
          {ratingLabel(context, kind)}
        </button>
      ))}
    </div>
  );
}

const faceIcons = { good: 'face-happy', fair: 'face-neutral', poor: 'face-sad' } as const;
const mouths = { good: 'M5 12.4Q10 21 15 12.4', fair: 'M5 12.4H15', poor: 'M5 15.6Q10 5.6 15 15.6' };

function BareFace({ kind }: { readonly kind: RatingKind }) {
  return (
    <svg width="20" height="20" fill="currentColor" aria-hidden="true">
      <circle cx="6" cy="5" r="1.5" />
      <circle cx="14" cy="5" r="1.5" />
      <path d={mouths[kind]} fill="none" stroke="currentColor" strokeWidth="1.6" strokeLinecap="round" />
    </svg>
  );
}
