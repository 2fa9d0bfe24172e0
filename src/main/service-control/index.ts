import fs from 'node:fs';
import { homedir } from 'node:os';
import { type Run, run } from '../../service/run';
import { type FileSystem, type ServiceControl, servicePaths } from './definitions';
import { launchAgent } from './macos';
import { type UserProcessOptions, userProcess } from './store-package';
import { windowsService } from './windows';

export {
  LABEL,
  LEGACY_LABEL,
  LEGACY_WINDOWS_SERVICE,
  type ServiceControl,
  servicePaths,
  WINDOWS_SERVICE,
} from './definitions';

export interface ServiceControlOptions {
  /** The app's resources folder. */
  resources: string;
  platform?: string;
  exec?: Run;
  fs?: FileSystem;
  uid?: number;
  home?: string;
  /** Given only in the Microsoft Store package, whose programs can't run as a service. */
  userProcess?: UserProcessOptions;
}

export function serviceControl(options: ServiceControlOptions): ServiceControl {
  const { resources, platform = process.platform, exec = run } = options;
  const system = { files: servicePaths(resources, platform), exec, fs: options.fs ?? fs };
  if (options.userProcess) return userProcess({ ...system, ...options.userProcess });
  if (platform === 'darwin') {
    const { uid = process.getuid?.() ?? 0, home = homedir() } = options;
    return launchAgent({ ...system, uid, home });
  }
  if (platform === 'win32') return windowsService(system);
  return {
    kind: 'none',
    isInstalled: () => false,
    install: async () => {},
    uninstall: async () => {},
    reset: async () => {},
  };
}
