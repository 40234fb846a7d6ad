/*
 * Times two ways out of the page against a yardstick for each: a small request against an empty
 * Playwright evaluation, and a very long text against a local TCP socket. Each measurement is
 * followed at once by its yardstick, so a slow spell of the machine tends to touch both.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { launchApp, type RunningApp } from '../e2e/launch-app.ts';
import type { Bridge } from '../src/bridge/bridge.ts';
import { type Figure, medianAndSpread } from './figure.ts';

/**
 * Exists only in the page: use it just inside functions handed to page.evaluate.
 */
declare const orvanta: Bridge;

const REQUESTS = 300;
const LONG_TEXTS = 5;
const LONG_TEXT_CHARS = 70_000_000;

/** The page's way to the main process: how quick it is there and back, and how well it carries a picture. */
export async function benchBridge(): Promise<Figure[]> {
  const app = await launchApp();
  const requests: number[] = [];
  for (let round = 0; round < REQUESTS; round += 1) requests.push((await requestMs(app)) / (await evaluationMs(app)));
  const texts: number[] = [];
  for (let round = 0; round < LONG_TEXTS; round += 1) texts.push((await channelMs(app)) / (await socketMs()));
  await app.quit();
  return [
    { name: 'request over the bridge / evaluation', ...medianAndSpread(requests) },
    { name: '70 million characters / local socket', ...medianAndSpread(texts) },
  ];
}

function requestMs({ page }: RunningApp): Promise<number> {
  // The clock runs inside the page, so Playwright's own trip isn't counted.
  return page.evaluate(async () => {
    const started = performance.now();
    await orvanta.app.theme();
    return performance.now() - started;
  });
}

async function evaluationMs({ page }: RunningApp): Promise<number> {
  const started = performance.now();
  await page.evaluate(() => 0);
  return performance.now() - started;
}

/** Signed out, the recording is refused as soon as it has arrived. */
function channelMs({ page }: RunningApp): Promise<number> {
  // The length goes in as an argument, because a function run in the page can't see this module's
  // constants. The text is made before the clock starts.
  return page.evaluate(async (length) => {
    const dataUrl = 'a'.repeat(length);
    const started = performance.now();
    await orvanta.chat.transcribe({ dataUrl, mime: 'audio/webm', durationMs: 1 });
    return performance.now() - started;
  }, LONG_TEXT_CHARS);
}

async function socketMs(): Promise<number> {
  // The client ends its side right after the text. Without allowHalfOpen the server's side would
  // close in response, before the answer could be written.
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    void buffer(socket).then((received) => socket.end(String(received.toString().length)));
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const text = 'a'.repeat(LONG_TEXT_CHARS);
  const started = performance.now();
  const socket = connect((server.address() as AddressInfo).port, '127.0.0.1');
  socket.end(text);
  // The answer comes only after the server has read and decoded the whole text, so reading it to
  // the end times the full delivery.
  await buffer(socket);
  const took = performance.now() - started;
  server.close();
  return took;
}
