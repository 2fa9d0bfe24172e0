// What tests and developers can change about the services while they run. Plain data, so that it also fits into a POST.

export interface Failure {
  /** Keeps the call waiting until this failure is replaced or taken back, which then decides. */
  held?: true;
  /** Milliseconds before anything else happens. */
  delay?: number;
  status?: number;
  body?: unknown;
  /** 'closed' cuts the connection, 'silent' never answers. */
  end?: 'closed' | 'silent';
  /** How many calls are hit; all without it. */
  times?: number;
}

export interface Banner {
  severity: 'info' | 'warning' | 'critical';
  announceAt: string;
  startsAt?: string;
  endsAt: string;
  dismissible: boolean;
  message?: Record<string, string>;
}

export interface RelayQuota {
  unlimited: boolean;
  limitSeconds: number;
  usedSeconds: number;
  exhausted: boolean;
  resetsAt: string;
}

export interface Plan {
  isActive: boolean;
  isGuest: boolean;
  endDate: string | null;
  autoRenew: boolean;
  campaign: string | null;
  subscriptionType: string;
}

export type LegalId = 'terms' | 'privacy';

export interface Switches {
  /**
   * By the name of the call, such as "GET /user/cameras"; '*' stands for any text, the first entry that fits counts.
   * The names of all calls are in the log.
   */
  failures: Record<string, Failure | null>;

  /** 'at once' signs in the seeded parent, or the one of the login hint, without showing a page. */
  signIn: 'form' | 'at once' | { error: string; description?: string };
  accessTokenSeconds: number;
  /** The 'azp' of new access tokens and of new refresh tokens. */
  accessTokenClient: string;
  refreshTokenClient: string;

  /** The message with which every new socket is refused. */
  refuseSockets: string | null;
  /** The error code that answers every 'register'. */
  refuseRegister: string | null;
  /** Keeps every 'left' back until it is switched off. */
  holdLeft: boolean;
  /** The message that the signaling server loses, by camera: a signal, or 'register' as if it forgot the socket. */
  lostSignals: Record<string, string>;
  /** Sends every media path into nowhere. */
  blackHole: boolean;
  /** No credentials: the call is refused. */
  turn: { username: string; credential: string; urls?: string[] } | null;
  relayQuota: RelayQuota | null;

  /** Also answers account calls with 426 and refuses sockets. */
  updateRequired: boolean;
  updateRecommended: boolean;
  recommendedVersion: string;
  updateUrl: string;
  flags: Record<string, boolean>;
  maintenance: Banner | null;
  /** What users who have not accepted the version in force must do ('required') or are told about ('notice'). */
  legal: Record<LegalId, 'accepted' | 'required' | 'notice'>;
  /** The versions in force. A new one asks all users anew. */
  legalVersions: Record<LegalId, string>;
  /** Of all users who have none of their own. */
  plan: Plan;
}

/** Calls that are often made to fail. */
export const KEY_SET = 'GET /protocol/openid-connect/certs';
export const REFRESH = 'POST /protocol/openid-connect/token refresh_token';
export const REFUSED: Failure = {
  status: 400,
  body: { error: 'invalid_grant', error_description: 'Session not active' },
};

export const quietSwitches = (): Switches => ({
  failures: {},
  signIn: 'form',
  accessTokenSeconds: 8 * 3600, // streaming sockets reconnect shortly before the end, which drops the picture
  accessTokenClient: 'dormelo-desktop',
  refreshTokenClient: 'dormelo-desktop',
  refuseSockets: null,
  refuseRegister: null,
  holdLeft: false,
  lostSignals: {},
  blackHole: false,
  // Nothing listens there. Without credentials the app would explain every lost connection by the network.
  turn: { username: 'local', credential: 'local', urls: ['turn:127.0.0.1:3478'] },
  relayQuota: {
    unlimited: true,
    limitSeconds: 0,
    usedSeconds: 0,
    exhausted: false,
    resetsAt: '2027-01-01T00:00:00Z',
  },
  updateRequired: false,
  updateRecommended: false,
  recommendedVersion: '0.2.23',
  updateUrl: 'https://example.org/desktop',
  flags: { 'client-telemetry': true },
  maintenance: null,
  legal: { terms: 'accepted', privacy: 'accepted' },
  legalVersions: { terms: '2026-11-07', privacy: '2026-11-20' },
  plan: {
    isActive: true,
    isGuest: false,
    endDate: '2027-06-01',
    autoRenew: true,
    campaign: null,
    subscriptionType: 'annual',
  },
});
