// The network of one trial, which has it for itself: the parent's computer, and everything else on the other side.
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Under this group the parent's browser runs, which tells its packets from those of the cameras. */
const PARENTS_GROUP = '5001';
const GATEWAY = '10.9.0.254';
/** Those of the addresses that run.mjs has built the app with: each network has them for itself. */
const port = (address = '') => Number(new URL(address).port);
export const ports = () => ({
  api: port(process.env.DM_API_BASE),
  identity: port(process.env.DM_IDENTITY_BASE),
  collector: port(process.env.DM_COLLECTOR),
});
const signaling = () => String(ports().api);

const PARENTS = '1';
const CAMERAS = '2';

const ip = (command: string) => run('ip', command.split(' '));
const iptables = (...rule: string[]) => run('iptables', rule);
const mark = (connections: string, ...match: string[]) =>
  iptables('-t', 'mangle', '-A', 'OUTPUT', '-p', ...match, '-j', 'CONNMARK', '--set-mark', connections);
const drop = (connections: string, protocol: string, ...match: string[]) =>
  iptables('-A', 'INPUT', '-p', protocol, ...match, '-m', 'connmark', '--mark', connections, '-j', 'DROP');

export async function openNetwork(): Promise<void> {
  for (const command of [
    'link set lo up',
    'link add wan type veth peer name far',
    'addr add 10.9.0.1/24 dev wan',
    'link set far up',
    'link set wan up',
    `route add default via ${GATEWAY}`,
  ]) {
    await ip(command);
  }
  const parents = ['-m', 'owner', '--gid-owner', PARENTS_GROUP];
  await mark(PARENTS, 'tcp', '--syn', ...parents);
  await mark(PARENTS, 'udp', ...parents);
  await mark(CAMERAS, 'tcp', '--syn', '--dport', signaling(), '-m', 'owner', '--gid-owner', '0');
}

/** What gets lost: the parent's media, signaling, or everything; or all of the cameras' packets. */
export type Way = 'media' | 'signaling' | 'all' | 'camera';

export async function cut(way: Way): Promise<void> {
  if (way !== 'signaling') await drop(PARENTS, 'udp');
  if (way === 'camera') await drop(CAMERAS, 'tcp');
  if (way === 'signaling') for (const end of ['--dport', '--sport']) await drop(PARENTS, 'tcp', end, signaling());
  if (way !== 'all') return;
  await drop(PARENTS, 'tcp');
  await ip('link set wan down');
}

/** A weak Wi-Fi: this share of the parent's media packets gets lost. */
export const weaken = (share: number) =>
  drop(PARENTS, 'udp', '-m', 'statistic', '--mode', 'random', '--probability', String(share));

/** The computer has moved to another Wi-Fi: its old address leads nowhere. */
export async function changeAddress(): Promise<void> {
  await ip('addr del 10.9.0.1/24 dev wan');
  await ip('addr add 10.9.0.2/24 dev wan');
  await ip(`route replace default via ${GATEWAY}`);
}

/** What is open stays, and the parent's browser can open nothing new, as without a name server. */
export const refuseNewConnections = () =>
  iptables('-A', 'OUTPUT', '-p', 'tcp', '--syn', '-m', 'owner', '--gid-owner', PARENTS_GROUP, '-j', 'REJECT');

export async function mend(): Promise<void> {
  for (const chain of ['INPUT', 'OUTPUT']) await iptables('-F', chain);
  await ip('link set wan up');
  await ip(`route replace default via ${GATEWAY}`);
}
