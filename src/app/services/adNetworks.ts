// Whether something between this device and the ad networks blocks them.
import { apiBase } from '../config';

const AD_PROBE_TIMEOUT_MS = 4_000;
const AD_PROBE_BLOCK_THRESHOLD = 2;
const AD_PROBE_URLS = [
  'https://googleads.g.doubleclick.net/pagead/id',
  'https://pagead2.googlesyndication.com/pagead/js/adsbygoogle.js',
  'https://securepubads.g.doubleclick.net/tag/js/gpt.js',
];

export interface AdBlockVerdict {
  blocked: boolean;
  /** Without the service itself, nothing can be said of the others. */
  conclusive: boolean;
}

async function probeUrl(url: string): Promise<boolean> {
  const signal = AbortSignal.timeout(AD_PROBE_TIMEOUT_MS);
  try {
    await fetch(`${url}?_=${Date.now()}`, { mode: 'no-cors', cache: 'no-store', credentials: 'omit', signal });
    return true;
  } catch {
    return false;
  }
}

export async function detectAdBlock(): Promise<AdBlockVerdict> {
  const [conclusive, ...answers] = await Promise.all([`${apiBase}/`, ...AD_PROBE_URLS].map(probeUrl));
  const failures = answers.filter((answered) => !answered).length;
  return { conclusive: conclusive === true, blocked: conclusive === true && failures >= AD_PROBE_BLOCK_THRESHOLD };
}
