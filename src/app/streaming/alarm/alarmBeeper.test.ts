import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { alarmBeeper } from './alarmBeeper';

/** The parts of the browser's sound that the beeper uses, on the test's clock. */
class FakeAudio {
  state = 'suspended';
  destination = {};
  beeps: { from: number; to: number }[] = [];
  connected = 0;
  readonly #start = Date.now();

  get currentTime() {
    return (Date.now() - this.#start) / 1_000;
  }
  async resume() {
    this.state = 'running';
  }
  createGain() {
    return {
      gain: { value: 1 },
      connect: () => {
        this.connected += 1;
      },
      disconnect: () => {
        this.connected -= 1;
      },
    };
  }
  createOscillator() {
    const beep = { from: 0, to: 0 };
    this.beeps.push(beep);
    return {
      frequency: { value: 0 },
      connect: () => {},
      start: (at: number) => {
        beep.from = at;
      },
      stop: (at = this.currentTime) => {
        beep.to = Math.min(beep.to || at, at);
      },
    };
  }
  audible() {
    return this.beeps.filter(({ from, to }) => to > from);
  }
}

let made: FakeAudio[];
const createContext = () => {
  made.push(new FakeAudio());
  return made.at(-1) as unknown as AudioContext;
};

beforeEach(() => {
  vi.useFakeTimers();
  made = [];
});
afterEach(() => void vi.useRealTimers());

test('beeps in groups of three without a break until it is stopped', () => {
  const beeper = alarmBeeper({ createContext });
  beeper.prime();
  beeper.start();
  beeper.start();
  vi.advanceTimersByTime(120_000);
  beeper.stop();
  beeper.stop();
  const [audio] = made;
  const pauses = audio?.audible().map(({ to }, at, beeps) => (beeps[at + 1]?.from ?? to) - to) ?? [];
  expect(made).toHaveLength(1);
  expect(audio?.state).toBe('running');
  expect(pauses.length).toBeGreaterThan(160); // three in 2.15 s for 120 s
  expect(pauses.slice(0, 6).map((pause) => pause.toFixed(2))).toEqual(['0.20', '0.20', '1.00', '0.20', '0.20', '1.00']);
  expect(Math.max(...pauses)).toBeLessThan(1.01);
  expect(Math.max(...(audio?.audible() ?? []).map(({ to }) => to))).toBeLessThanOrEqual(120);
  expect(audio?.connected).toBe(0);
});

test('sounds again after its context was closed', () => {
  const beeper = alarmBeeper({ createContext });
  beeper.prime();
  if (made[0]) made[0].state = 'closed';
  beeper.start();
  expect(made[1]?.beeps.length).toBeGreaterThan(0);
  beeper.stop();
});

test('stays silent where there is no sound', () => {
  const beeper = alarmBeeper({
    createContext: () => {
      throw new Error('no sound card');
    },
  });
  beeper.prime();
  beeper.start();
  beeper.stop();
});
