import { translateDesktop as dt } from '../i18n/translateDesktop';
import { askToConfirm } from '../kit/dialogs';

/** Before the family loses the cameras that this computer shares. */
export const askToStopSharing = (): Promise<boolean> =>
  askToConfirm(dt('relayPage.stopConfirmText'), { title: dt('relayPage.stopConfirmTitle') });
