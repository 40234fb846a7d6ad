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

/** What is seen of a page, with every secret in every frame hidden; the person sees nothing of that. */
export async function takePicture(tools: PageTools): Promise<ToolPicture> {
  const key = JSON.stringify(`orvanta-mask-${randomUUID()}`);
  const showAgain = tools.holdPicture();
  try {
    for (let attempt = 0; attempt < MASK_ATTEMPTS; attempt += 1) {
      if (!(await inEveryFrame(tools, `${mask}.maskSecrets(${key})`))) continue;
      await wait(PAINT_MS);
      const picture = await tools.capture(PICTURE);
      // The page may have drawn others since, or brought in another frame.
      if (await inEveryFrame(tools, `${mask}.areSecretsMasked()`)) return picture;
    }
    throw new SecretsNotMasked();
  } finally {
    void inEveryFrame(tools, `${mask}.unmaskSecrets(${key})`)
      .then(() => wait(PAINT_MS))
      .then(showAgain);
  }
}

/** False when one of them says no, or nothing. */
async function inEveryFrame(tools: PageTools, expression: string): Promise<boolean> {
  const ask = async (run: RunInFrame) => (await run(expression, FRAME_TIMEOUT_MS)) === true;
  try {
    const answers = await Promise.allSettled((await tools.frames(FRAME_TIMEOUT_MS)).map(ask));
    return answers.every((answer) => answer.status === 'fulfilled' && answer.value);
  } catch {
    return false;
  }
}
