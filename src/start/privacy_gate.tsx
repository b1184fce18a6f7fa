/*
 * Shows the consent card in place of the app until consent is given. It listens to the consent
 * controller, so a change there is what swaps the card for the children.
 */
import { type ReactNode } from 'react';
import { AppFrame } from '../app/app_frame.tsx';
import type { PrivacyConsentController } from '../data/settings/privacy_consent_controller.ts';
import { storageRefused } from '../platform/storage/device_storage.ts';
import { useNotifier } from '../ui/use_notifier.ts';
import { PrivacyCard } from './privacy_card.tsx';

export interface PrivacyGateProps {
  readonly consent: PrivacyConsentController;
  /** The app with everything that goes online; made only once the agreements are accepted. */
  readonly children: ReactNode;
}

export function PrivacyGate({ consent, children }: PrivacyGateProps) {
  const { given, outdated } = useNotifier(consent);
  // Until this returns them, the children are elements that React hasn't rendered, so none of
  // their effects have run.
  if (given) return children;
  const accept = async () => {
    // A false answer only raises the shared storageRefused flag; whether the gate opens still
    // depends on `given`.
    if (!(await consent.accept())) storageRefused.value = true;
  };
  return (
    <AppFrame>
      <PrivacyCard outdated={outdated} onAccept={accept} />
    </AppFrame>
  );
}
