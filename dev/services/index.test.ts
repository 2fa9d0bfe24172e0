import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { CRIB, startServices } from './index';

test('the account knows what the relay service shares, and all ends together', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'relay-'));
  const services = await startServices({ relay: { folder } });
  const online = () => services.state.cameras.get(CRIB)?.ip?.relayOnline;
  try {
    expect(online()).toBe(true);
    await fetch(`${services.addresses.apiBase}/dev/relay`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ status: { paused: true } }),
    });
    await expect.poll(online).toBe(false);
    services.reset();
    expect(online()).toBe(true);
  } finally {
    services.fail('GET /user/cameras', { end: 'silent' });
    const unanswered = fetch(`${services.addresses.apiBase}/user/cameras`);
    await expect.poll(() => services.log.at(-1)?.name).toBe('GET /user/cameras');
    await Promise.all([services.close(), expect(unanswered).rejects.toThrow()]);
    await services.close();
    await rm(folder, { recursive: true });
  }
});
