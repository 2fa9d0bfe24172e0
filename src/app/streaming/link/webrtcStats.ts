// Reads WebRTC statistics. Their fields vary with the browser and the connection, so each is checked where it's used.

export interface StatsEntry {
  id?: string;
  type?: string;
  [field: string]: unknown;
}

/** The entries of a report, which may also be given as a plain list; none of anything else. */
export function statsEntries(report: unknown): StatsEntry[] {
  if (Array.isArray(report)) return report;
  const entries: StatsEntry[] = [];
  const { forEach } = (report ?? {}) as { forEach?: unknown };
  if (typeof forEach === 'function') forEach.call(report, (entry: StatsEntry) => entries.push(entry));
  return entries;
}

export const finiteNumber = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

export const findVideoEntry = (entries: StatsEntry[], type: string): StatsEntry | undefined =>
  entries.find((entry) => entry.type === type && (entry.kind ?? entry.mediaType) === 'video');

type PairTest = (pair: StatsEntry) => boolean;
const isSelected: PairTest = (pair) => pair.selected === true;
const isNominated: PairTest = (pair) => pair.nominated === true && pair.state === 'succeeded';

/** The way that the media takes now, with both its ends. */
export interface SelectedPair {
  pair: StatsEntry;
  local: StatsEntry | undefined;
  remote: StatsEntry | undefined;
}

/** The pair that a transport names; else the first one that passes the earliest of the tests. */
function selectPair(entries: StatsEntry[], tests: PairTest[]): SelectedPair | undefined {
  const byId = new Map(entries.map((entry, index) => [entry.id ?? index, entry]));
  const find = (id: unknown) => byId.get(id as string);
  const ofType = (type: string) => entries.filter((entry) => entry.type === type);
  const pair =
    ofType('transport')
      .map((transport) => find(transport.selectedCandidatePairId))
      .find(Boolean) ?? tests.map((test) => ofType('candidate-pair').find(test)).find(Boolean);
  return pair && { pair, local: find(pair.localCandidateId), remote: find(pair.remoteCandidateId) };
}

export function findSelectedPair(entries: StatsEntry[]): { pair: StatsEntry | undefined; relayed: boolean } {
  const found = selectPair(entries, [(pair) => isSelected(pair) || isNominated(pair)]);
  const relayed = [found?.local, found?.remote].some((candidate) => candidate?.candidateType === 'relay');
  return { pair: found?.pair, relayed };
}

/** Like `findSelectedPair`, but a pair marked as selected wins over one that is only nominated. */
export const findCurrentPair = (entries: StatsEntry[]): SelectedPair | undefined =>
  selectPair(entries, [isSelected, isNominated]);

/** What the sending side could upload now. */
export function availableUplinkKbps(report: unknown): number | undefined {
  const bitrate = finiteNumber(findSelectedPair(statsEntries(report)).pair?.availableOutgoingBitrate);
  return bitrate === undefined || bitrate < 0 ? undefined : Math.round(bitrate / 1000);
}
