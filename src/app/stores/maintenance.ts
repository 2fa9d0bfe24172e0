import axios, { isAxiosError, isCancel } from 'axios';
import { defineStore } from 'pinia';
import { delayAfter } from '../../shared/delay';
import { isPlainObject } from '../../shared/plain-object';
import { apiBase } from '../config';
import { addDismissed, joinDismissed, readSaved, writeSaved } from '../services/savedState';
import { isRecent } from '../util/timers';
import { parseWholeNumber as parseBannerVersion } from '../util/wholeNumber';

export { parseBannerVersion };

/** How often a window that shows asks without any occasion. */
export const MAINTENANCE_POLL_MS = 600_000;
export const MAINTENANCE_CHECK_THROTTLE_MS = 5_000;
/** How long one successful check proves that the service can be reached. */
export const MAINTENANCE_CONFIRM_MS = 900_000;
/** After the 1st, 2nd, 3rd and each further outage in a row. */
export const MAINTENANCE_RETRY_DELAYS_MS = [15_000, 30_000, 60_000, 120_000];
export const MAINTENANCE_OUTAGE_STATUSES = [502, 503, 504, 520, 521, 522, 523, 524, 525, 526, 527, 530];
export const MAINTENANCE_TICK_MAX_MS = 21_600_000;
/** A timer may fire a little early. */
const BOUNDARY_MARGIN_MS = 250;
const BANNER_KEY = 'maintenance_banner';
const DISMISSED_KEY = 'maintenance_banner_dismissed';
const MAX_DISMISSED = 20;

/** A client of its own, whose answers can't make the store check again. */
export const maintenanceHttp = axios.create({ baseURL: apiBase, timeout: 10_000 });

const SEVERITIES = ['info', 'warning', 'critical'] as const;

/** An announcement. Its times are ISO-8601 texts. */
export interface MaintenanceBannerRecord {
  severity: (typeof SEVERITIES)[number];
  announceAt: string;
  /** Without it the work starts with the announcement. */
  startsAt?: string | null;
  endsAt: string;
  dismissible?: boolean;
  /** By language; replaces the app's own text. */
  message?: Record<string, string> | null;
}
export type MaintenancePhase = 'planned' | 'active';

/** The announcement as the window shows it now. */
export interface MaintenanceNotice {
  /** Differs for each version and phase; what the user has closed is remembered by it. */
  key: string;
  phase: MaintenancePhase;
  severity: MaintenanceBannerRecord['severity'];
  dismissible: boolean;
  message: Record<string, string>;
  startsAt: string;
  endsAt: string;
}

const timeOf = (text: unknown): number => (typeof text === 'string' ? Date.parse(text) : Number.NaN);

export const isMaintenanceBannerRecord = (value: unknown): value is MaintenanceBannerRecord =>
  isPlainObject(value) &&
  SEVERITIES.some((severity) => severity === value.severity) &&
  !Number.isNaN(timeOf(value.announceAt)) &&
  !Number.isNaN(timeOf(value.endsAt));

export function maintenancePhase(banner: MaintenanceBannerRecord | null, now: number): MaintenancePhase | null {
  if (!banner || !(timeOf(banner.announceAt) <= now && now < timeOf(banner.endsAt))) return null;
  return now < timeOf(banner.startsAt) ? 'planned' : 'active';
}

/** When the phase changes next. */
export function nextMaintenanceBoundary(banner: MaintenanceBannerRecord | null, now: number): number | null {
  const times = [banner?.announceAt, banner?.startsAt, banner?.endsAt].map(timeOf).filter((time) => time > now);
  return times.length ? Math.min(...times) : null;
}

/** Whether the service as a whole seems to be down, as against an answer that it gave. */
export function isMaintenanceOutage(error: unknown): boolean {
  if (!isAxiosError(error) || isCancel(error)) return false;
  return !error.response || MAINTENANCE_OUTAGE_STATUSES.includes(error.response.status);
}

const isOffline = (): boolean => globalThis.navigator?.onLine === false;

let flight: Promise<boolean> | undefined;
let lastCheckAt = Number.NEGATIVE_INFINITY;
type Timer = ReturnType<typeof setTimeout> | undefined;
let confirmation: Timer;
let retry: Timer;
let phaseChange: Timer;

/** What the service announces about its maintenance, and whether the announcement can still be trusted. */
export const useMaintenanceStore = defineStore('maintenance', {
  state: () => ({
    version: null as number | null,
    banner: null as MaintenanceBannerRecord | null,
    fetchedAt: null as number | null,
    /** Outages in a row. */
    failures: 0,
    offline: false,
    /** The service has answered lately. */
    confirmed: false,
    dismissed: [] as string[],
    now: Date.now(),
    /** Of the drawn banner, in pixels. */
    height: 0,
    restored: false,
  }),
  getters: {
    phase: (state): MaintenancePhase | null => maintenancePhase(state.banner, state.now),
    current(state): MaintenanceNotice | null {
      const { banner } = state;
      const phase: MaintenancePhase | null = this.phase;
      if (!banner || !phase) return null;
      const { severity, announceAt, endsAt } = banner;
      const key = `${state.version}:${phase}`;
      const dismissible = banner.dismissible === true && severity !== 'critical';
      if (dismissible && state.dismissed.includes(key)) return null;
      const startsAt = banner.startsAt ?? announceAt;
      return { key, phase, severity, dismissible, message: banner.message ?? {}, startsAt, endsAt };
    },
    /** What the window may show: an old announcement says nothing about an outage. */
    slotBanner(state): MaintenanceNotice | null {
      return state.confirmed && !state.offline && state.failures === 0 ? this.current : null;
    },
  },
  actions: {
    async restore(): Promise<void> {
      if (this.restored) return;
      this.restored = true;
      const saved = await readSaved(BANNER_KEY);
      if (isPlainObject(saved) && this.version === null) {
        this.version = parseBannerVersion(saved.version);
        this.banner = isMaintenanceBannerRecord(saved.banner) ? saved.banner : null;
        this.fetchedAt = typeof saved.fetchedAt === 'number' ? saved.fetchedAt : null;
      }
      this.dismissed = joinDismissed(await readSaved(DISMISSED_KEY), this.dismissed, MAX_DISMISSED);
      this.tick();
    },

    /** Answers whether a banner's version has arrived. Never fails. */
    check({ version = null as number | null, force = false } = {}): Promise<boolean> {
      if (flight) return flight;
      const early = isRecent(lastCheckAt, MAINTENANCE_CHECK_THROTTLE_MS);
      if (!force && version === null && early) return Promise.resolve(false);
      lastCheckAt = Date.now();
      flight = this._fetch(version).finally(() => {
        flight = undefined;
      });
      return flight;
    },

    async _fetch(wanted: number | null): Promise<boolean> {
      this.offline = isOffline();
      let data: { version?: unknown; banner?: unknown };
      try {
        const params = wanted === null ? {} : { v: wanted };
        data = (await maintenanceHttp.get('/maintenance/banner', { params })).data;
      } catch (error) {
        this._failed(isMaintenanceOutage(error));
        return false;
      }
      clearTimeout(retry);
      this.failures = 0;
      this.offline = false;
      this._confirm();
      const version = parseBannerVersion(data?.version);
      if (version === null) return false;
      this.version = version;
      this.banner = isMaintenanceBannerRecord(data.banner) ? data.banner : null;
      this.fetchedAt = Date.now();
      this.tick();
      await writeSaved(BANNER_KEY, { version, banner: this.banner, fetchedAt: this.fetchedAt }, 'maintenance');
      return true;
    },

    _failed(outage: boolean): void {
      clearTimeout(retry);
      if (!outage) {
        this.failures = 0;
        return;
      }
      this._unconfirm();
      this.failures += 1;
      const delay = delayAfter(this.failures - 1, MAINTENANCE_RETRY_DELAYS_MS);
      retry = setTimeout(() => void this.check({ force: true }), delay);
      this.tick();
    },

    _confirm(): void {
      clearTimeout(confirmation);
      this.confirmed = true;
      confirmation = setTimeout(() => this._unconfirm(), MAINTENANCE_CONFIRM_MS);
    },

    _unconfirm(): void {
      clearTimeout(confirmation);
      this.confirmed = false;
    },

    /** The version that the service's answers and events name. */
    async noteVersion(value: unknown): Promise<boolean> {
      const version = parseBannerVersion(value);
      if (version === null) return false;
      if (version !== this.version) {
        await flight; // its answer may be older than this news
        return version !== this.version && this.check({ version });
      }
      if (this.fetchedAt !== null && this.failures === 0) {
        this.offline = false;
        this._confirm();
      }
      return false;
    },

    /** A request of the window has failed; that may be the start of an outage. */
    async noteFailure(error: unknown): Promise<boolean> {
      return isMaintenanceOutage(error) && this.check();
    },

    noteOffline(): void {
      this.offline = true;
      this._unconfirm();
    },

    /** Moves the clock, and does so again when the phase changes. */
    tick(): void {
      clearTimeout(phaseChange);
      this.now = Date.now();
      const boundary = nextMaintenanceBoundary(this.banner, this.now);
      if (boundary === null) return;
      const wait = Math.min(boundary - this.now + BOUNDARY_MARGIN_MS, MAINTENANCE_TICK_MAX_MS);
      phaseChange = setTimeout(() => this.tick(), wait);
    },

    /** Hides the announcement until its next phase or version. */
    async dismiss(): Promise<void> {
      if (!this.current?.dismissible) return;
      this.dismissed = addDismissed(this.dismissed, this.current.key, MAX_DISMISSED);
      await writeSaved(DISMISSED_KEY, this.dismissed, 'maintenance');
    },

    setHeight(height: unknown): void {
      this.height = Math.max(0, Math.ceil(Number(height)) || 0);
    },

    stopTimers(): void {
      clearTimeout(retry);
      clearTimeout(phaseChange);
      this._unconfirm();
    },
  },
});
export type MaintenanceStore = ReturnType<typeof useMaintenanceStore>;
