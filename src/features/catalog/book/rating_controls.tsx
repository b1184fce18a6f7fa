/*
 * Offers the same row of rating choices in two places: a card that is part of a page, and a sheet
 * that opens over it. Neither stores a rating. The card passes the chosen kind to its caller's
 * `onRate`; the sheet closes its route with the kind, and that is what `showRatingPrompt` gives
 * back to whoever awaits it.
 */
import { RatingChoiceRow, ratingHint, type RatingKind } from '../../../ui/books/rating_choice_row.tsx';
import { TextButton } from '../../../ui/controls/buttons.tsx';
import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import { AppCard } from '../../../ui/pages/app_card.tsx';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import styles from './rating_controls.module.css';

export interface RatingCardProps {
  readonly myRating: string | undefined;
  readonly canRate: boolean;
  readonly onRate: (kind: RatingKind) => void;
}

export function RatingCard({ myRating, canRate, onRate }: RatingCardProps) {
  const context = useViewContext();
  // Someone who has already rated may choose again even when `canRate` is false. Only when
  // `canRate` is false and there is no rating yet is the row disabled, and then the hint below it
  // is shown.
  const enabled = canRate || myRating !== undefined;
  return (
    <AppCard radius={12}>
      <h2 className={styles.question}>{context.tr('你觉得这本书怎么样', 'What did you think of this book?')}</h2>
      <RatingChoiceRow selected={myRating} enabled={enabled} onRate={onRate} />
      {!enabled && (
        <p className={styles.hint} data-testid="detail-rate-hint">
          {ratingHint(context)}
        </p>
      )}
    </AppCard>
  );
}

/** Asks for a rating and sends none. Gives nothing for "later". */
export function showRatingPrompt(context: ViewContext): Promise<RatingKind | undefined> {
  // Both ways out go through `route.close`: with a kind after a choice, with nothing after
  // "later", so callers must handle undefined.
  return showVunaPanelSheet<RatingKind>(
    context,
    ({ route }) => <RatingPromptSheet onRate={(kind) => route.close(kind)} onLater={() => route.close()} />,
    { key: 'rating-prompt', label: context.tr('评价', 'Rating'), background: 'surface', handle: true },
  );
}

interface RatingPromptSheetProps {
  readonly onRate: (kind: RatingKind) => void;
  readonly onLater: () => void;
}

function RatingPromptSheet({ onRate, onLater }: RatingPromptSheetProps) {
  const { tr } = useViewContext();
  return (
    <div className={styles.prompt}>
      <h2>{tr('这本书你觉得怎么样？', 'What did you think of this book?')}</h2>
      <RatingChoiceRow large onRate={onRate} />
      <TextButton muted label={tr('以后再说', 'Maybe later')} onTap={onLater} />
    </div>
  );
}
