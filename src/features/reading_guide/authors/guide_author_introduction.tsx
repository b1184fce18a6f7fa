/*
 * Shows the card that introduces one author: portrait, names, known facts, biography, and links to
 * where these came from. Text is picked for the device's locale, and a part with nothing to say is
 * left out. Both link buttons end in openGuideSource, the sources button by way of a sheet when
 * there are several to choose from.
 */
import { isPublicHttps } from '../../../common/public_https.ts';
import type { GuideAuthorProfile } from '../../../data/reading_guide/guide_author_profile.ts';
import { openLink } from '../../../platform/open_link.ts';
import { TextButton } from '../../../ui/controls/buttons.tsx';
import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import { AppCard } from '../../../ui/pages/app_card.tsx';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import guideStyles from '../guide.module.css';
import { localizedField, localizedName, readingGuideDeviceLocale } from '../guide_locale.ts';
import { authorFacts } from './author_facts.ts';
import styles from './authors.module.css';
import { GuideAuthorImage } from './guide_author_image.tsx';

export function GuideAuthorIntroduction({ profile }: { readonly profile: GuideAuthorProfile }) {
  const context = useViewContext();
  const { tr } = context;
  const locale = readingGuideDeviceLocale(context);
  const { id, nameOrig, portrait, sources } = profile;
  const otherName = localizedName(profile, locale);
  // With neither country nor languages known this is an empty string, and the line for it is not
  // drawn.
  const facts = authorFacts(profile, locale).join(' · ');
  const bio = localizedField(profile, locale, 'bio');
  const sourcesLabel = tr('作者资料来源', 'Author sources');

  const chooseSource = async () => {
    // A single source opens at once. With more, the sheet gives back the chosen address, or
    // undefined when it closes without a choice.
    const url = sources.length === 1 ? sources[0] : await showSourceSheet(context, sourcesLabel, sources);
    // The page may have gone while the sheet was open, so the context is checked before it is used
    // for opening or for a toast.
    if (url !== undefined && context.mounted) openGuideSource(context, url);
  };
  return (
    <AppCard radius={12} margin="4px 16px" testId="guide-author-introduction">
      <div className={styles.head}>
        <GuideAuthorImage seed={id} name={nameOrig} portrait={portrait} size={64} />
        <div className={styles.names}>
          <strong>{nameOrig}</strong>
          {otherName && <span>{otherName}</span>}
          {facts && <small>{facts}</small>}
        </div>
      </div>
      {bio && <p className={styles.bio}>{bio}</p>}
      {portrait && <p className={styles.credit}>{`${portrait.credit} · ${portrait.license}`}</p>}
      <div className={styles.links}>
        {sources.length > 0 && <TextButton label={sourcesLabel} onTap={chooseSource} />}
        {portrait && (
          <TextButton
            label={tr('肖像来源', 'Portrait source')}
            onTap={() => openGuideSource(context, portrait.sourceUrl)}
          />
        )}
      </div>
    </AppCard>
  );
}

/**
 * Each row shows the host above the full address and closes the sheet with that address as its
 * result. Rows are keyed by index, so an address listed twice causes no clash of keys.
 */
function showSourceSheet(context: ViewContext, label: string, sources: readonly string[]): Promise<string | undefined> {
  return showVunaPanelSheet<string>(
    context,
    ({ route }) =>
      sources.map((url, index) => (
        <button key={index} type="button" className={guideStyles.sheetRow} onClick={() => route.close(url)}>
          <span>
            {new URL(url).host}
            <small>{url}</small>
          </span>
        </button>
      )),
    { label, handle: true },
  );
}

/**
 * An address that is not public HTTPS never reaches openLink. That refusal and a link that fails
 * to open end in the same toast, so the reader always gets some response to the tap.
 */
function openGuideSource(context: ViewContext, url: string): void {
  if (isPublicHttps(url) && openLink(url)) return;
  showVunaToast(context, context.tr('无法打开参考资料，可稍后重试', "Couldn't open the reference. Try again later."));
}
