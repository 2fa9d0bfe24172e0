// Tries to make the app lose a moving picture without waking the parent, in real time, and prints what happened.
//
//   npm run night [-- PATTERN]   PATTERN is a regular expression over the names of the trials; all of them without it
//   PARALLEL=8                   how many run at the same time; each takes about half a core and 1 GB
//
// It needs Linux and root: each trial has processes and a network of its own, where packets are really lost, and the
// alarm is heard at a sound card of its own. Results and logs lie in dist/night.
import { execFileSync, spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createBuilder } from 'vite';
import { findChromium } from '../../scripts/setup.mjs';

const VITEST = ['node_modules/vitest/vitest.mjs', '--config', 'dev/night/vitest.config.ts'];
const [pattern = '.'] = process.argv.slice(2);
const parallel = Number(process.env.PARALLEL ?? 8);

const listed = execFileSync(process.execPath, [VITEST[0], 'list', '--json', ...VITEST.slice(1)], { encoding: 'utf8' });
const names = JSON.parse(listed)
  .map(({ name }) => name)
  .filter((name) => new RegExp(pattern).test(name));
if (!names.length) {
  console.error(`No trial's name fits ${pattern}`);
  process.exit(1);
}

const folder = resolve('dist/night');
const results = `${folder}/results`;
rmSync(results, { recursive: true, force: true });
mkdirSync(results, { recursive: true });

// The parent's browser runs in a group of its own, by which its packets are told from the cameras'.
const browser = `${folder}/parents-browser`;
writeFileSync(browser, `#!/bin/sh\nexec setpriv --regid 5001 --clear-groups '${findChromium()}' "$@"\n`, {
  mode: 0o755,
});

// Every network has these ports for itself, so that one build fits all.
Object.assign(process.env, {
  NODE_ENV: 'production',
  DM_DIST: `${folder}/app`,
  DM_API_BASE: 'http://127.0.0.1:47311',
  DM_IDENTITY_BASE: 'http://127.0.0.1:47312',
  DM_KEYCLOAK_ISSUER: 'http://127.0.0.1:47312/realms/dormelo',
  DM_COLLECTOR: 'http://127.0.0.1:47313',
  NIGHT_BROWSER: browser,
  NIGHT_RESULTS: results,
});
const builder = await createBuilder({ logLevel: 'warn' });
await builder.buildApp();
await builder.build(builder.environments.shell);

const children = new Set();
for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, () => {
    for (const child of children) child.kill('SIGKILL'); // and with it all that runs below
    process.exit(1);
  });
}

function run(name) {
  const own = ['--net', '--pid', '--fork', '--kill-child', '--mount-proc'];
  // The shell takes the place of the first process, which has to collect those that lose their parents.
  const script = `"$@" >"${results}/${name}.log" 2>&1; true`;
  const test = [process.execPath, VITEST[0], 'run', ...VITEST.slice(1), '-t', `^${name}$`];
  // What ends with its processes cannot clean up.
  const TMPDIR = mkdtempSync(join(tmpdir(), 'n-'));
  const env = { ...process.env, TMPDIR };
  const child = spawn('unshare', [...own, 'sh', '-c', script, 'sh', ...test], { stdio: 'inherit', env });
  children.add(child);
  return new Promise((ended) => {
    child.on('exit', () => {
      children.delete(child);
      rmSync(TMPDIR, { recursive: true, force: true });
      ended();
    });
  });
}

function read(name) {
  try {
    return JSON.parse(readFileSync(`${results}/${name}.json`, 'utf8')).rows;
  } catch {
    return [{ name, verdict: 'not measured', how: `it has ended without a result: ${results}/${name}.log` }];
  }
}

const columns = ['name', 'back', 'sound', 'verdict', 'note', 'how'];
const line = (cells) => `| ${cells.map((cell) => String(cell ?? '').replace(/\s*[|\n]\s*/g, ' ')).join(' | ')} |`;

const waiting = [...names];
const rows = [];
async function work() {
  for (let name = waiting.shift(); name; name = waiting.shift()) {
    await run(name);
    for (const row of read(name)) {
      rows.push(row);
      console.info(line(columns.slice(0, 5).map((column) => row[column])));
    }
  }
}
await Promise.all(Array.from({ length: parallel }, work));

const verdicts = rows.map(({ verdict }) => verdict);
const counts = [...new Set(verdicts)].map((one) => `${verdicts.filter((other) => other === one).length} ${one}`);
const table = [
  line(['what happens', 'picture back after s', 'first beep after s', 'verdict', '', 'how']),
  line(columns.map(() => '---')),
  ...rows.map((row) => line(columns.map((column) => row[column]))),
  '',
  `${rows.length} rows: ${counts.join(', ')}`,
].join('\n');
writeFileSync(`${results}/table.md`, `${table}\n`);
console.info(`\n${table}`);
process.exitCode = verdicts.every((verdict) => ['kept', 'calm', 'as it should be'].includes(verdict)) ? 0 : 1;
