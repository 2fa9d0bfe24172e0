// Draws the tray icons anew: node scripts/tray-images.mjs
import { chromium } from 'playwright-core';
import { runnerImport } from 'vite';
import { findChromium } from './setup.mjs';

/** The logo's moon in black and white with strong lines; its sleep mask tells the state of the relay service. */
const picture = (color) => `
  <svg xmlns="http://www.w3.org/2000/svg" width="32" height="32" viewBox="16 20 224 224" fill="none" stroke="#000" stroke-width="14" stroke-linecap="round">
    <circle cx="128" cy="132" r="103" fill="#fff"/>
    <path d="M28 116h200"/>
    <path fill="${color}" d="M128 76c-28-8-66-6-80 10-15 18-8 66 26 72 27 5 38-22 54-22s27 27 54 22c34-6 41-54 26-72-14-16-52-18-80-10z"/>
    <path d="M72 110q14 16 30 0M154 110q16 16 30 0M110 192q18 14 36 0"/>
  </svg>`;

const { module } = await runnerImport('./src/shared/relay-summary.ts');
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const page = await browser.newPage({ viewport: { width: 32, height: 32 } });
  for (const [name, color] of Object.entries(module.STATUS_HEX)) {
    await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${picture(color)}`);
    await page.screenshot({ path: `src/main/assets/tray-${name}.png`, omitBackground: true });
  }
} finally {
  await browser.close();
}
