import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { alarmBeeper } from './alarmBeeper';

/** The parts of the browser's sound that the beeper uses, on the test's clock. */
class FakeAudio {
  state = 'running';
  destination = {};
  beeps: { from: number; to: number }[] = [];
  /** When the clock stopped. */
  stoodAt: number | undefined;
  readonly #start = Date.now();

  get currentTime() {
    return ((this.stoodAt ?? Date.now()) - this.#start) / 1_000;
  }
  stand(state = this.state) {
    this.stoodAt ??= Date.now();
    this.state = state;
  }
  async close() {
    this.stand('closed');
  }
  createGain() {
    return { gain: { value: 1 }, connect: () => {} };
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
      stop: (at: number) => {
        beep.to = at;
      },
    };
  }
  /** The beeps that have begun. */
  heard() {
    return this.beeps.filter(({ from }) => from < this.currentTime);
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
  beeper.start();
  beeper.start();
  vi.advanceTimersByTime(120_000);
  beeper.stop();
  beeper.stop();
  const [audio] = made;
  const pauses = audio?.heard().map(({ to }, at, beeps) => (beeps[at + 1]?.from ?? to) - to) ?? [];
  expect(made).toHaveLength(1);
  expect(pauses.length).toBeGreaterThan(160); // three in 2.15 s for 120 s
  expect(pauses.slice(0, 6).map((pause) => pause.toFixed(2))).toEqual(['0.20', '0.20', '1.00', '0.20', '0.20', '1.00']);
  expect(Math.max(...pauses)).toBeLessThan(1.01);
  expect(audio?.state).toBe('closed');
  expect(vi.getTimerCount()).toBe(0);
});

test.each<[string, (audio: FakeAudio | undefined) => void]>([
  ["the system's sound restarts", (audio) => audio?.stand()],
  ['the browser suspends it', (audio) => audio?.stand('suspended')],
])('sounds again within 15 s when %s', (_cause, happen) => {
  const beeper = alarmBeeper({ createContext });
  beeper.start();
  for (const times of [1, 2]) {
    vi.advanceTimersByTime(16_000);
    happen(made.at(-1));
    vi.advanceTimersByTime(15_000);
    expect(made).toHaveLength(times + 1);
    expect(made.at(-1)?.heard()).not.toEqual([]);
  }
  beeper.stop();
  expect(made.map(({ state }) => state)).toEqual(['closed', 'closed', 'closed']);
});

test('waits for a sound card that comes later', () => {
  let hasCard = false;
  const beeper = alarmBeeper({
    createContext() {
      if (!hasCard) throw new Error('no sound card');
      return createContext();
    },
  });
  beeper.start();
  hasCard = true;
  vi.advanceTimersByTime(11_000);
  expect(made[0]?.heard()).not.toEqual([]);
  beeper.stop();
});
