// The relay as a launch agent: it runs as the signed-in user, who owns the keychain with the relay's key.
import { dirname, join } from 'node:path';
import type { Run } from '../../service/run';
import { APP_ID } from '../../shared/endpoints';
import { escapeHtml, unescapeHtml } from '../../shared/escape-html';
import {
  type FileSystem,
  LABEL,
  LEGACY_LABEL,
  type ServiceControl,
  type ServicePaths,
  serviceError,
} from './definitions';
import { takeTurns } from './take-turns';

interface LaunchAgentOptions {
  files: ServicePaths;
  exec: Run;
  fs: FileSystem;
  uid: number;
  home: string;
}

/** launchd's answers while the old relay is still ending its streams. */
const STILL_ENDING: (number | null)[] = [36, 37];
const ENDING_CHECKS = 20;
/** For a moment after the old relay's end launchd may refuse the next one, which would then stay away until a login. */
const START_ATTEMPTS = 5;

export function launchAgent({ files, exec, fs, uid, home }: LaunchAgentOptions): ServiceControl {
  const target = `gui/${uid}`;
  const agents = join(home, 'Library', 'LaunchAgents');
  const plist = join(agents, `${LABEL}.plist`);
  const output = join(home, 'Library', 'Logs', 'Radadaz Ozoraro', 'relay-stdio.log');
  /** At its start the app may look after a moved relay twice, and the user may install it meanwhile. */
  const inTurn = takeTurns();

  const isInstalled = () => fs.existsSync(plist);

  /** Answers the exit code; while `isBusy` holds for it, the command runs again each second. */
  async function launchctl(args: string[], attempts = 1, isBusy = (code: number | null) => code !== 0) {
    for (let attempt = 1; ; attempt++) {
      const { code } = await exec('/bin/launchctl', args);
      if (attempt === attempts || !isBusy(code)) return code;
      await new Promise((resolve) => setTimeout(resolve, 1000));
    }
  }

  /** Ends the running relay. launchd refuses to load the next one before the old one is gone. */
  const end = () => launchctl(['bootout', `${target}/${LABEL}`], ENDING_CHECKS, (code) => STILL_ENDING.includes(code));

  async function install(): Promise<void> {
    await fs.promises.mkdir(agents, { recursive: true });
    await fs.promises.mkdir(dirname(output), { recursive: true });
    // Renamed into place, so that a full disk never leaves half a definition.
    await fs.promises.writeFile(`${plist}.new`, launchAgentPlist(files, output), { mode: 0o644 });
    await fs.promises.rename(`${plist}.new`, plist);
    await launchctl(['bootout', `${target}/${LEGACY_LABEL}`]);
    await fs.promises.rm(join(agents, `${LEGACY_LABEL}.plist`), { force: true });
    await end();
    const code = await launchctl(['bootstrap', target, plist], START_ATTEMPTS);
    if (code !== 0) throw serviceError(`launchctl bootstrap failed (${code})`, 'errors.serviceStartFailed');
  }

  return {
    kind: 'launch-agent',
    isInstalled,
    install: () => inTurn(install),
    uninstall: () =>
      inTurn(async () => {
        await end();
        await fs.promises.rm(plist, { force: true });
      }),
    reset: () =>
      inTurn(async () => {
        if (isInstalled()) await install();
      }),
    /**
     * An app that was moved, or first ran from its disk image, has taken the relay's program along. One that was updated
     * may define its relay in another way.
     */
    ensureRunning: () =>
      inTurn(async () => {
        if (!isInstalled() || !fs.existsSync(files.node)) return false;
        const definition = await fs.promises.readFile(plist, 'utf8');
        const program = registeredProgram(definition);
        const isCurrent =
          program === files.node ? definition === launchAgentPlist(files, output) : !isOnDiskImage(program);
        // An app that ended in the middle of that has left the relay unloaded. launchd refuses one that it has.
        if (fs.existsSync(program) && isCurrent) return (await launchctl(['bootstrap', target, plist])) === 0;
        await install();
        return true;
      }),
  };
}

/** The last entry names the app that answers for the relay: macOS asks in its name for the local network. */
export function launchAgentPlist({ node, bundle }: ServicePaths, output: string): string {
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>Label</key>
  <string>${LABEL}</string>
  <key>ProgramArguments</key>
  <array>
    <string>${escapeHtml(node)}</string>
    <string>${escapeHtml(bundle)}</string>
  </array>
  <key>RunAtLoad</key>
  <true/>
  <key>KeepAlive</key>
  <true/>
  <key>ThrottleInterval</key>
  <integer>10</integer>
  <key>ProcessType</key>
  <string>Standard</string>
  <key>StandardOutPath</key>
  <string>${escapeHtml(output)}</string>
  <key>StandardErrorPath</key>
  <string>${escapeHtml(output)}</string>
  <key>AssociatedBundleIdentifiers</key>
  <array>
    <string>${APP_ID}</string>
  </array>
</dict>
</plist>
`;
}

/** Also where macOS itself has put an app that was opened from there. The next restart takes either away. */
const isOnDiskImage = (program: string) => program.startsWith('/Volumes/') || program.includes('/AppTranslocation/');

/** The runtime that a launch agent's definition names. */
function registeredProgram(definition: string): string {
  return unescapeHtml(/<array>\s*<string>([^<]*)</.exec(definition)?.[1] ?? '');
}
