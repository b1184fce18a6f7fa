import type { LanguageContext } from '../../common/app_language.ts';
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
          <RatingFace kind={kind} round={!compact} />
          {ratingLabel(context, kind)}
        </button>
      ))}
    </div>
  );
}

const mouths = { good: 'M5 12.4Q10 21 15 12.4', fair: 'M5 12.4H15', poor: 'M5 15.6Q10 5.6 15 15.6' };

function RatingFace({ kind, round }: { readonly kind: RatingKind; readonly round: boolean }) {
  return (
    <svg className={styles.face} viewBox={round ? '-5 -5 30 30' : '0 0 20 20'} aria-hidden="true">
      <circle cx="6" cy="5" r="1.5" fill="currentColor" />
      <circle cx="14" cy="5" r="1.5" fill="currentColor" />
      <g fill="none" stroke="currentColor" strokeWidth="1.6" strokeLinecap="round">
        <path d={mouths[kind]} />
        {round && <circle cx="10" cy="10" r="13.5" />}
      </g>
    </svg>
  );
}
