import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import type axe from 'axe-core';
import type { Page } from 'playwright-core';

declare global {
  interface Window {
    axe: typeof axe;
  }
}

const script = await readFile(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/** An icon is the text of its name in a font of pictures. A style that adds one says `/ ""`, or else it is read out. */
const findSpokenIcons = (page: Page): Promise<string[]> =>
  page.evaluate(() =>
    [...document.querySelectorAll('*')]
      .filter((element) => element.checkVisibility())
      .flatMap((element) => ['::before', '::after'].map((part) => getComputedStyle(element, part).content))
      .filter((content) => /^"[a-z_]+"$/.test(content))
      .map((name) => `an icon reads ${name}`),
  );

/**
 * What screen readers and weak eyes miss on the page as it stands, in the light and in the dark. The page below the
 * current one is inert by its style, which axe doesn't know yet.
 */
export async function findBarriers(page: Page): Promise<string[]> {
  const found = await findSpokenIcons(page);
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme });
    if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(script);
    const barriers = await page.evaluate(async () => {
      // A colour that comes from the parent starts to move anew with each of the parent's frames.
      let moving: Animation[];
      do {
        await new Promise(requestAnimationFrame);
        moving = document
          .getAnimations()
          .filter(
            ({ playState, effect }) => playState === 'running' && Number.isFinite(effect?.getComputedTiming().endTime),
          );
        await Promise.allSettled(moving.map(({ finished }) => finished));
      } while (moving.length);
      const { violations } = await window.axe.run({ exclude: ['.page-previous'] }, { resultTypes: ['violations'] });
      return violations.flatMap(({ id, nodes }) =>
        nodes.map(({ target, failureSummary }) => `${id}: ${target.join(' ')} ${failureSummary}`),
      );
    });
    found.push(...barriers.map((barrier) => `(${colorScheme}) ${barrier}`));
  }
  await page.emulateMedia({ colorScheme: null });
  return found;
}
