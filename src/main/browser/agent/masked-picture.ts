import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import mask from '../../../page-scripts/seeing/secret-mask.ts?script';
import type { PageTools, RunInFrame, ToolPicture } from '../../../platform/web/page-tools.ts';

const MASK_ATTEMPTS = 3;
const FRAME_TIMEOUT_MS = 2000;
/** Until what the scripts have changed is painted. */
const PAINT_MS = 100;
const PICTURE = { maxWidth: 800, quality: 75 };

export class SecretsNotMasked extends Error {
  constructor() {
    super('The secret fields of the tab could not be masked for the screenshot');
    this.name = 'SecretsNotMasked';
  }
}

/**
 * What is seen of a page, with every secret in every frame hidden; the person sees nothing of that. One at a time: two would
 * take each other's masks for the page's own look.
 */
export async function takePicture(tools: PageTools): Promise<ToolPicture> {
  const key = JSON.stringify(`orvanta-mask-${randomUUID()}`);
  const asked = new Set<RunInFrame>();
  /** False when a frame says no, or nothing. */
  const inEveryFrame = async (expression: string) => {
    const frames = await tools.frames(FRAME_TIMEOUT_MS).catch(() => null);
    for (const frame of frames ?? []) asked.add(frame);
    return frames !== null && inEach(frames, expression);
  };
  const showAgain = tools.holdPicture();
  try {
    for (let attempt = 0; attempt < MASK_ATTEMPTS; attempt += 1) {
      if (!(await inEveryFrame(`${mask}.maskSecrets(${key})`))) continue;
      await wait(PAINT_MS);
      const picture = await tools.capture(PICTURE);
      // The page may have drawn others since, or brought in another frame.
      if (await inEveryFrame(`${mask}.areSecretsMasked()`)) return picture;
    }
    throw new SecretsNotMasked();
  } finally {
    // A page that asks its person something names its frames no more, but each does what it was told afterwards.
    await inEach([...asked], `${mask}.unmaskSecrets(${key})`);
    void wait(PAINT_MS).then(showAgain);
  }
}

async function inEach(frames: readonly RunInFrame[], expression: string): Promise<boolean> {
  const ask = async (run: RunInFrame) => (await run(expression, FRAME_TIMEOUT_MS)) === true;
  const answers = await Promise.allSettled(frames.map(ask));
  return answers.every((answer) => answer.status === 'fulfilled' && answer.value);
}
