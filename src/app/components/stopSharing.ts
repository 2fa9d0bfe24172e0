import { translateDesktopOnce as dt } from '../i18n/translateDesktopOnce';
import { askToConfirm } from '../kit/dialogs';

/** Before the family loses the cameras that this computer shares. */
export async function askToStopSharing(): Promise<boolean> {
  const title = await dt('relayPage.stopConfirmTitle');
  return askToConfirm(await dt('relayPage.stopConfirmText'), { title, destructive: true });
}
