/*
 * Opens a drawing once in a browser page and photographs it at each size, changing only the
 * viewport, so the drawing has to scale with it.
 */
import { readFile } from 'node:fs/promises';
import { chromium } from 'playwright';
import { findChromium } from '../src/platform/find-chromium.mjs';

const SIZES = [16, 24, 32, 48, 64, 128, 256, 512];

export interface DrawnIcon {
  readonly size: number;
  readonly png: Uint8Array;
}

/** Menus take the size that they need, and some take no vector drawing. */
export async function drawIcons(drawing: string): Promise<readonly DrawnIcon[]> {
  const executablePath = findChromium();
  // Where no browser is found the option is left out, and Playwright takes its own.
  const browser = await chromium.launch({ ...(executablePath && { executablePath }) });
  try {
    const page = await browser.newPage();
    await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${await readFile(drawing, 'utf8')}`);
    const icons: DrawnIcon[] = [];
    for (const size of SIZES) {
      await page.setViewportSize({ width: size, height: size });
      // Without this the transparent parts would come out white.
      icons.push({ size, png: await page.screenshot({ omitBackground: true }) });
    }
    return icons;
  } finally {
    await browser.close();
  }
}
