import type { Browser, Page } from 'playwright';
import { findChromium } from '../../../src/platform/find-chromium.mjs';

let running: Promise<Browser> | null = null;

async function launch(): Promise<Browser> {
  const executablePath = findChromium();
  if (!executablePath) throw new Error('There is no Chromium to draw with.');
  const { chromium } = await import('playwright');
  const browser = await chromium.launch({ executablePath });
  browser.on('disconnected', () => {
    running = null;
  });
  return browser;
}

/**
 * Lays out a page for a picture or a PDF. It runs no scripts and reaches no network, whatever the document holds. The browser
 * stays open for the next one: its start takes longer than any drawing.
 */
export async function drawPage<Drawing>(html: string, draw: (page: Page) => Promise<Drawing>): Promise<Drawing> {
  running ??= launch().catch((error: unknown) => {
    running = null;
    throw error;
  });
  const browser = await running;
  const context = await browser.newContext({ javaScriptEnabled: false, offline: true });
  try {
    const page = await context.newPage();
    await page.setContent(html);
    return await draw(page);
  } finally {
    await context.close().catch(() => {});
  }
}

export async function closeDrawingBrowser(): Promise<void> {
  const browser = await running?.catch(() => null);
  await browser?.close();
}
