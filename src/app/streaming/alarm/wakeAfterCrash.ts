import { f7ready } from 'framework7-vue';
import { watchNotes } from './watchNotes';

/** Sounds the alarm for what the parent relied on when the window's last page crashed. */
export async function wakeAfterCrash(): Promise<void> {
  const cameras = watchNotes.read();
  if (cameras.length === 0) return;
  const { CameraLosses } = await import('./cameraLosses'); // the other starts do without it
  f7ready(() => new CameraLosses().crashed(cameras));
}
