// What 'npm run package' makes of the built app; docs/packaging.md tells how to run it.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { InvalidConfigurationError, log } from 'builder-util';
import { Arch, type Configuration, type AfterPackContext as PackContext } from 'electron-builder';
import { servicePaths } from './src/main/service-control/definitions';
import { winswXml } from './src/main/service-control/windows';
import { APP_ID } from './src/shared/endpoints';

/** As in vite.config.ts. */
const dist = process.env.DM_DIST || 'dist';
/** The relay program and what runs it. The maintainer fills this folder. */
// biome-ignore lint/suspicious/noTemplateCurlyInString: electron-builder fills in the system and processor
const relayFiles = join(process.env.DM_RELAY_FILES || 'packaging/relay', '${os}-${arch}');

/** What stands in src/shared/endpoints.ts and in the legal texts until the service's owner has given his own. */
const PLACEHOLDERS = /\b[\w.@-]*dormelo\.example|STORE-PRODUCT|P\.O\. Box 000/g;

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

/** The Store wants a first number above 0, and each version higher than the last. The app itself keeps its own. */
function raiseStoreVersion(manifest: string): void {
  const text = readFileSync(manifest, 'utf8');
  writeFileSync(
    manifest,
    text.replace(/(?<=<Identity[^>]*\sVersion=")\d+/, (first) => String(Number(first) + 1)),
  );
}

/** A package that talks to servers which don't exist looks like any other. */
function tellPlaceholders(): string[] {
  const folders = ['main', 'renderer'].map((name) => join(dist, name));
  const scripts = folders
    .flatMap((folder) => readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)))
    .filter((name) => name.endsWith('.js'));
  const found = scripts.flatMap((name) => readFileSync(name, 'utf8').match(PLACEHOLDERS) ?? []);
  if (found.length) {
    const names = [...new Set(found)].sort().join(', ');
    log.warn(`There are placeholders left ("Before the first release" in docs/packaging.md): ${names}`);
  }
  return []; // no further files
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
  appxManifestCreated: raiseStoreVersion,
  afterAllArtifactBuild: tellPlaceholders,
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
