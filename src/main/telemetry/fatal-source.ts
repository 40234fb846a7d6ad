/** Where a failure came from that deserves a report of its own. */
export type FatalSource =
  | 'migration'
  | 'bootstrap'
  | 'startup'
  | 'uncaughtException'
  | 'unhandledRejection'
  | 'render-process-gone'
  | 'engine'
  | 'react';
