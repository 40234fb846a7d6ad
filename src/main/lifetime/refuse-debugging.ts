import { url } from 'node:inspector';

/** Whoever debugs the main process acts with all that the person has entrusted to it. */
export function refuseDebugging(): void {
  if (url()) {
    console.error('This build of Orvanta can not be debugged.');
    process.exit(1);
  }
  // By itself, Node opens its debugger at this signal.
  if (process.platform !== 'win32') process.on('SIGUSR1', () => {});
}
