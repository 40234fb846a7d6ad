import { z } from 'zod';

// The page's policy lets nobody make code out of text. It must be said before the first schema is built.
z.config({ jitless: true });

interface PrintJob {
  readonly spec: unknown;
}

/** Called by the program: true once the dashboard stands there with all its charts. */
Object.assign(globalThis, {
  async orvantaPrint({ spec }: PrintJob): Promise<boolean> {
    const { printPicture } = await import('./print-picture.tsx');
    return printPicture(spec);
  },
});
