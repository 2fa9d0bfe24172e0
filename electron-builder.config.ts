// What 'npm run package' makes of the built app; docs/packaging.md tells how to run it.
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { InvalidConfigurationError } from 'builder-util';
import { Arch, type Configuration, type AfterPackContext as PackContext } from 'electron-builder';
import { servicePaths } from './src/main/service-control/definitions';
import { winswXml } from './src/main/service-control/windows';
import { APP_ID } from './src/shared/endpoints';

/** As in vite.config.ts. */
const dist = process.env.DM_DIST || 'dist';
/** The relay program and what runs it. The maintainer fills this folder. */
// biome-ignore lint/suspicious/noTemplateCurlyInString: electron-builder fills in the system and processor
const relayFiles = join(process.env.DM_RELAY_FILES || 'packaging/relay', '${os}-${arch}');

function checkRelayFiles({ packager, electronPlatformName, arch }: PackContext): void {
  if (electronPlatformName === 'linux') throw new InvalidConfigurationError('Pack the app on Windows or on a Mac.');
  const folder = packager.expandMacro(relayFiles, Arch[arch]);
  const { dir, ...programs } = servicePaths('', electronPlatformName);
  const needed = [...Object.values(programs).map((file) => file.slice(dir.length + 1)), 'LICENSES.txt'];
  const missing = needed.filter((file) => !existsSync(join(folder, file)));
  if (missing.length)
    throw new InvalidConfigurationError(`The relay service needs ${missing.join(', ')} in the folder ${folder}.`);
}

function writeServiceDefinition({ electronPlatformName, appOutDir }: PackContext): void {
  const { host } = servicePaths(join(appOutDir, 'resources'), electronPlatformName);
  if (host) writeFileSync(host.replace(/exe$/, 'xml'), winswXml());
}

export default {
  appId: APP_ID,
  directories: { buildResources: 'packaging', output: join(dist, 'package') },
  // The build has bundled all packages.
  files: [{ from: dist, to: 'dist', filter: ['main', 'renderer', '!**/LICENSES.md'] }, 'package.json', '!node_modules'],
  extraResources: [
    { from: relayFiles, to: 'relay' },
    { from: join(dist, 'renderer', 'LICENSES.md'), to: 'LICENSES.md' },
  ],
  npmRebuild: false,
  beforePack: checkRelayFiles,
  afterPack: writeServiceDefinition,
  electronFuses: {
    runAsNode: false,
    enableNodeOptionsEnvironmentVariable: false,
    enableNodeCliInspectArguments: false,
    enableCookieEncryption: true,
    enableEmbeddedAsarIntegrityValidation: true,
    onlyLoadAppFromAsar: true,
    grantFileProtocolExtraPrivileges: false,
    // Changing the program breaks the signature without which a Mac doesn't start it, also where no certificate is.
    resetAdHocDarwinSignature: true,
  },
  win: { target: 'nsis' },
  // For all users of the computer: the relay service runs as none of them.
  nsis: { perMachine: true, oneClick: true, differentialPackage: false },
  appx: {
    applicationId: 'Dormelo',
    identityName: process.env.STORE_IDENTITY_NAME,
    publisher: process.env.STORE_PUBLISHER,
    publisherDisplayName: 'Dormelo',
    addAutoLaunchExtension: true,
    capabilities: ['runFullTrust', 'webcam', 'microphone'],
    backgroundColor: '#2E063D',
  },
  mac: {
    target: 'dmg',
    category: 'public.app-category.lifestyle',
    hardenedRuntime: true,
    entitlementsInherit: 'packaging/entitlements.mac.plist',
    extendInfo: {
      NSCameraUsageDescription: 'Dormelo films the baby when you use this Mac as a camera.',
      NSMicrophoneUsageDescription: 'Dormelo needs the microphone to talk to the baby and to use this Mac as a camera.',
      NSLocalNetworkUsageDescription: 'Dormelo gets pictures straight from the cameras in your home.',
    },
  },
} satisfies Configuration;
