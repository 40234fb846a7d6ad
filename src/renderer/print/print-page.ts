import '../read-without-eval.ts';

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
