// Free accounts of the phone apps pay with ads. Nothing of this runs on a desktop.
import { windowI18n } from '../i18n';
import { showApiErrorDialog } from '../kit/apiError';
import { openDialog } from '../kit/dialogs';
import { navigate } from '../kit/navigation';
import { platformCore } from '../platform/platformCore';
import { detectAdBlock } from '../services/adNetworks';
import { isPlanActive } from '../services/plan';
import { pushTelemetryEvent } from '../telemetry';
import { useAdMobStore } from './adMob';
import { useAuthStore } from './auth';
import { useUserActionStore } from './userAction';

let running: Promise<boolean> | undefined;

/** Answers whether ads are blocked, as far as is known. */
export function checkAdBlock(detect = detectAdBlock): Promise<boolean> {
  running ??= check(detect).finally(() => {
    running = undefined;
  });
  return running;
}

async function check(detect: typeof detectAdBlock): Promise<boolean> {
  const store = useAdMobStore();
  const { blocked, conclusive } = await detect();
  store.adBlockCheckConclusive = conclusive;
  if (conclusive && blocked !== store.adBlockDetected) {
    store.adBlockDetected = blocked;
    pushTelemetryEvent(blocked ? 'ad_block_detected' : 'ad_block_cleared', { platform: platformCore.getPlatform() });
  }
  return store.adBlockDetected;
}

function showAdBlockDialog(): void {
  const { adBlockDetected, adBlockCheckConclusive } = useAdMobStore();
  if (!adBlockDetected && !adBlockCheckConclusive) {
    showApiErrorDialog();
    return;
  }
  const { t } = windowI18n.global;
  openDialog({
    title: t('adBlock.dialogTitle'),
    text: t('adBlock.dialogText'),
    buttons: [
      { text: t('common.ok') },
      { text: t('adBlock.upgrade'), strong: true, onClick: () => navigate('/settings') },
    ],
  });
}

/** Tells the user why not. */
export async function isStreamAllowed(detect = detectAdBlock): Promise<boolean> {
  const plan = await useUserActionStore().getUserSubscription(useAuthStore().token);
  if (isPlanActive(plan)) return true;
  if (!(await checkAdBlock(detect)) && useAdMobStore().adBlockCheckConclusive) return true;
  showAdBlockDialog();
  return false;
}
