// What all services share: the family, the switches and the log, and the news that one service has for another.

import { EventEmitter } from 'node:events';
import type { RelayStatus } from '../../src/shared/relay-status';
import { Family } from './family';
import type { RelaySwitches } from './relay-service';
import { type Failure, quietSwitches, type Switches } from './switches';

/** Some developers leave the services running for days. */
const LOG_LIMIT = 10_000;

export interface LogEntry {
  at: number;
  service: 'api' | 'identity' | 'collector' | 'signaling' | 'mail';
  /** "METHOD /path" of a request, the event's name of a socket message, the address of a mail. */
  name: string;
  /** Who sent it, when that is known. */
  userid?: string;
  socket?: string;
  query?: Record<string, string>;
  headers?: Record<string, string | string[] | undefined>;
  body?: unknown;
}

/** Something the app reported, as one of its batches held it. */
export interface TelemetryItem {
  kind: 'event' | 'measurement' | 'exception' | 'log';
  name: string;
  /** Attributes, values and context together. */
  values: Record<string, unknown>;
}

/** Which sockets are meant: all that stream without any field, those that only follow the account with its mode. */
export interface Target {
  camera?: string;
  mode?: 'baby' | 'parent' | 'account';
}

/** What a developer tells the relay service from outside the process. */
export interface RelayOrder {
  status?: Partial<RelayStatus>;
  switches?: Partial<RelaySwitches>;
}

interface News {
  /** A camera list changed, for these users. */
  cameras: [userids: Set<string>];
  /** A relay began or stopped to pass a camera on, for these users. */
  presence: [userids: Set<string>];
  banner: [version: number];
  switches: [];
  /** Sockets are to end with this error, or to lose their connection when there is none. */
  sockets: [error: string | undefined, target: Target];
  relay: [order: RelayOrder];
  mail: [to: string, text: string];
}

export class World {
  family = new Family();
  readonly log: LogEntry[] = [];
  readonly telemetry: TelemetryItem[] = [];
  readonly news = new EventEmitter<News>();
  readonly #defaults: Partial<Switches>;
  #switches: Switches;
  #configVersion = 1;
  #bannerVersion = 0;

  constructor(defaults: Partial<Switches> = {}) {
    this.#defaults = defaults;
    this.#switches = { ...quietSwitches(), ...structuredClone(defaults) };
  }

  get switches(): Readonly<Switches> {
    return this.#switches;
  }

  /** The app fetches the configuration and the banner when the version in an answer differs from its own. */
  get configVersion(): number {
    return this.#configVersion;
  }
  get bannerVersion(): number {
    return this.#switches.maintenance ? this.#bannerVersion : 0;
  }

  /** Replaces the values of the given switches. */
  set(changes: Partial<Switches>): void {
    const unknown = Object.keys(changes).find((name) => !(name in this.#switches));
    if (unknown) throw new Error(`No switch is called '${unknown}'.`);
    const before = this.#switches;
    this.#switches = { ...before, ...structuredClone(changes) };
    if (JSON.stringify(appConfig(before)) !== JSON.stringify(appConfig(this.#switches))) this.#configVersion += 1;
    if (JSON.stringify(before.maintenance) !== JSON.stringify(this.#switches.maintenance)) {
      this.#bannerVersion += 1;
      this.news.emit('banner', this.bannerVersion);
    }
    this.news.emit('switches');
  }

  /** Makes one call fail, besides those that already do. */
  fail(call: string, failure: Failure | null): void {
    this.set({ failures: { ...this.#switches.failures, [call]: failure } });
  }

  /** The failure that this call meets. */
  takeFailure(call: string): Failure | undefined {
    for (const [pattern, failure] of Object.entries(this.#switches.failures)) {
      if (!failure || failure.times === 0 || !fits(pattern, call)) continue;
      if (failure.times) this.#switches.failures[pattern] = { ...failure, times: failure.times - 1 };
      return failure;
    }
    return undefined;
  }

  record(entry: Omit<LogEntry, 'at'>): void {
    this.log.push({ at: Date.now(), ...entry });
    if (this.log.length > LOG_LIMIT) this.log.splice(0, LOG_LIMIT / 2);
  }

  report(items: TelemetryItem[]): void {
    this.telemetry.push(...items);
    if (this.telemetry.length > LOG_LIMIT) this.telemetry.splice(0, LOG_LIMIT / 2);
  }

  mail(to: string, text: string): void {
    this.record({ service: 'mail', name: to, body: text });
    this.news.emit('mail', to, text);
  }

  /** Those who see the account's cameras, to be asked before the change that may end it. */
  audience(account: string): Set<string> {
    const found = this.family.accounts.get(account);
    const users = [...this.family.users.values()].filter((user) => found && this.family.belongs(user, found));
    return new Set(users.map((user) => user.userid));
  }

  tellCameras(...audiences: Set<string>[]): void {
    this.news.emit('cameras', new Set(audiences.flatMap((audience) => [...audience])));
  }

  /** Notes whether a relay passes the Wi-Fi camera on. */
  setRelayOnline(id: string, online: boolean, label?: string): void {
    const camera = this.family.cameras.get(id);
    if (!camera?.ip || camera.ip.relayOnline === online) return;
    Object.assign(camera.ip, { relayOnline: online, relayLabel: label ?? camera.ip.relayLabel });
    this.news.emit('presence', this.audience(camera.account));
  }

  /** Everything as at the start, except for the sign-ins and the open sockets. */
  reset(): void {
    this.family = new Family();
    this.log.length = 0;
    this.telemetry.length = 0;
    this.set({ ...quietSwitches(), ...this.#defaults });
    this.tellCameras(new Set(this.family.users.keys()));
  }
}

/** What the app is told about itself. */
export const appConfig = (switches: Switches) => ({
  platform: 'desktop',
  minimumVersion: '0.1.0',
  recommendedVersion: switches.recommendedVersion,
  updateRequired: switches.updateRequired,
  updateRecommended: switches.updateRecommended,
  updateUrl: switches.updateUrl,
  flags: switches.flags,
});

function fits(pattern: string, call: string): boolean {
  const parts = pattern.split('*').map((part) => part.replace(/[\\^$.+?()[\]{}|]/g, '\\$&'));
  return new RegExp(`^${parts.join('.*')}$`).test(call);
}
