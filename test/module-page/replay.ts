import { startRecorder } from '../../src/app/telemetry/recorder';
import { filterReplayEvent } from '../../src/app/telemetry/replayFilter';

const events: unknown[] = [];
let stop: (() => void) | undefined;

export function start(): void {
  stop = startRecorder((event) => events.push(filterReplayEvent(event)));
}

/** Answers what would be uploaded. */
export function finish(): string {
  stop?.();
  return JSON.stringify(events);
}
