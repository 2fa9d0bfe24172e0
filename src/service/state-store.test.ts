import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { build } from 'vite';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { StateStore } from './state-store';

let folder: string;
let file: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'state-'));
  file = join(folder, 'app', 'settings.json');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const names = () => readdirSync(join(folder, 'app'));

describe('StateStore', () => {
  it('keeps values and maps for the next start, in a private file', () => {
    const store = new StateStore(file);
    store.set('language', 'de');
    store.set('darkScreenMode', false);
    store.setEntry('devices', 'ann', 'id-1');
    store.setEntry('devices', '__proto__', 'id-2');
    store.setEntry('devices', 'ann', undefined);
    store.set('language', undefined);

    expect(readFileSync(file, 'utf8')).toBe(
      '{\n  "darkScreenMode": false,\n  "devices": {\n    "__proto__": "id-2"\n  }\n}',
    );
    expect(names()).toEqual(['settings.json']);
    expect(statSync(file).mode & 0o777).toBe(0o600);
    expect(statSync(join(folder, 'app')).mode & 0o777).toBe(0o700);

    const next = new StateStore(file);
    expect(next.get('darkScreenMode', true)).toBe(false);
    expect(next.get('language', 'en')).toBe('en');
    expect(next.get('toString')).toBeUndefined();
    expect(next.entry('devices', '__proto__')).toBe('id-2');
    expect(next.entry('devices', 'toString')).toBeUndefined();
  });

  it.each(['[1]', 'null', '42', '{"language": "d'])('reads %s as empty', (text) => {
    new StateStore(file).set('first', 1);
    writeFileSync(file, text);
    const store = new StateStore(file);
    expect(store.get('0')).toBeUndefined();
    expect(readFileSync(file, 'utf8')).toBe(text);
    store.set('language', 'de');
    store.set('language', 'fr');
    expect(new StateStore(file).get('language')).toBe('fr');

    const kept = names().filter((name) => name !== 'settings.json');
    if (text.startsWith('{')) {
      expect(kept).toEqual([expect.stringMatching(/^settings\.json\.unreadable-\d+$/)]);
      expect(readFileSync(join(folder, 'app', String(kept)), 'utf8')).toBe(text);
    } else {
      expect(kept).toEqual([]);
    }
  });

  it('keeps what it can not read now, and adds what is new once it can', () => {
    mkdirSync(file, { recursive: true }); // fails to be read for everyone, root too
    const store = new StateStore(file);
    expect([store.isComplete, store.get('darkScreenMode')]).toEqual([false, undefined]);
    expect(() => store.set('language', 'de')).toThrow('EISDIR');
    expect([names(), store.get('language')]).toEqual([['settings.json'], 'de']);

    rmSync(file, { recursive: true });
    writeFileSync(file, '{"language": "en", "darkScreenMode": false}');
    expect([store.get('darkScreenMode'), store.isComplete]).toEqual([false, true]);
    store.set('first', 1);
    expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ language: 'de', darkScreenMode: false, first: 1 });
    expect(names()).toEqual(['settings.json']);
  });

  it('leaves a whole file and, after the next save, nothing else when it is killed while it saves', async () => {
    const program = join(folder, 'save.mjs');
    writeFileSync(program, `${await bundled('./state-store.ts')}\n${SAVE_WITHOUT_END}`);
    let leftovers = 0;
    // Some of the kills must hit a save half-way.
    for (let round = 0; round < 10 || leftovers === 0; round++) {
      const child = spawn(process.execPath, [program, file], { stdio: ['ignore', 'pipe', 'inherit'] });
      await once(child.stdout, 'data');
      await wait(Math.random() * 10);
      child.kill('SIGKILL');
      await once(child, 'exit');

      const { saved } = JSON.parse(readFileSync(file, 'utf8'));
      expect(saved.text).toHaveLength(saved.length);
      expect(statSync(file).mode & 0o777).toBe(0o600);
      leftovers += names().length - 1;
      new StateStore(file).set('round', round);
      expect(names()).toEqual(['settings.json']);
    }
  }, 30_000);
});

const SAVE_WITHOUT_END = `
const store = new StateStore(process.argv[2]);
for (let length = 1; ; length = (length + 49_999) % 500_000) {
  store.set('saved', { length, text: 'x'.repeat(length) });
  if (length === 1) process.stdout.write('saving');
}`;

/** The module as plain JavaScript, for a process without this test's tools. */
async function bundled(module: string): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'silent',
    build: { ssr: join(import.meta.dirname, module), write: false, minify: false },
  });
  if (!('output' in result)) throw new Error('There is no single bundle.');
  return result.output[0].code;
}
