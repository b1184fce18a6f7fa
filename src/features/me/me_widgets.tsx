import { type ReactNode, useState } from 'react';
import { cssColor } from '../../common/color.ts';
import { defaultAvatarAsset } from '../../data/session/profile_display.ts';
import { Icon, type IconName } from '../../ui/controls/icons.tsx';
import { Tappable } from '../../ui/controls/tappable.tsx';
import { AppCard } from '../../ui/pages/app_card.tsx';
import { type MeIconKind, meIconFills } from '../../ui/palette.ts';
import styles from './me_widgets.module.css';

/** Stands for a figure that isn't known. */
export const dash = '—';

const avatars = import.meta.glob<string>('/assets/avatars/*.svg', { query: '?url', import: 'default', eager: true });

const icons: Readonly<Record<MeIconKind, IconName>> = {
  reading: 'book',
  time: 'clock',
  finished: 'check-circle',
  notes: 'notes',
  bookmarks: 'bookmark',
  history: 'history',
  translation: 'translate',
};

export interface MeAvatarProps {
  /** None for a guest. */
  readonly userId: string | undefined;
  readonly avatarUrl: string | undefined;
}

export function MeAvatar({ userId, avatarUrl }: MeAvatarProps) {
  const [broken, setBroken] = useState<string>();
  const asset = defaultAvatarAsset(userId);
  return (
    <span className={styles.avatar}>
      {userId === undefined ? (
        <Icon name="person" size={32} />
      ) : (
        <>
          <img src={avatars[`/${asset}`]} alt="" data-testid={`me-default-avatar-${asset}`} />
          {/* Not fetched as covers are: most other sites allow their pictures to be shown, but not to be read. */}
          {avatarUrl && avatarUrl !== broken && (
            <img
              src={avatarUrl}
              alt=""
              referrerPolicy="no-referrer"
              data-testid={`me-network-avatar-${avatarUrl}`}
              onError={() => setBroken(avatarUrl)}
            />
          )}
        </>
      )}
    </span>
  );
}

export function MeSectionCard({ children }: { readonly children: ReactNode }) {
  return (
    <AppCard padding={0} radius={12}>
      {children}
    </AppCard>
  );
}

interface MeRowProps {
  readonly kind: MeIconKind;
  readonly title: string;
  readonly testId: string;
  readonly onTap: (() => void) | undefined;
}

export interface MeIconRowProps extends MeRowProps {
  readonly trailing?: ReactNode;
  readonly subtitle?: string;
}

export function MeIconRow({ kind, title, trailing, subtitle, testId, onTap }: MeIconRowProps) {
  return (
    <Tappable className={styles.row} testId={testId} onTap={onTap}>
      <span className={styles.icon} style={{ background: cssColor(meIconFills[kind]) }}>
        <Icon name={icons[kind]} size={16} strokeWidth={2} />
      </span>
      <div className={styles.texts}>
        <div className={styles.line}>
          <span className={styles.title}>{title}</span>
          {trailing !== undefined && <div className={styles.trailing}>{trailing}</div>}
        </div>
        {subtitle !== undefined && <p className={styles.subtitle}>{subtitle}</p>}
      </div>
    </Tappable>
  );
}

export interface MeTwoLineStatRowProps extends MeRowProps {
  /** All time, and this month; none while they aren't known. */
  readonly lines: readonly [total: string, month: string] | undefined;
}

export function MeTwoLineStatRow({ lines, ...row }: MeTwoLineStatRowProps) {
  const trailing = (
    <>
      <p data-testid={`me-${row.kind}-total`}>{lines?.[0] ?? dash}</p>
      {lines && (
        <p className={styles.subtitle} data-testid={`me-${row.kind}-month`}>
          {lines[1]}
        </p>
      )}
    </>
  );
  return <MeIconRow {...row} trailing={trailing} />;
}
