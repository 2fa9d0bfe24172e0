// Without imports, so that every module can use it, whatever imports that module in turn.
import type { DesktopBridge } from '../../shared/bridge';

/** The way to the main process; absent outside the desktop app. */
export const getDesktopBridge = (): DesktopBridge | undefined => globalThis.dormeloDesktop;
