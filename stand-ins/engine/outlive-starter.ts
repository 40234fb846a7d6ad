const CHECK_MS = 500;
/** Long enough for the next start of the application to find it, as it would find any engine that was left behind. */
const LIFE_ALONE_MS = 30_000;

/** Ends this process some time after the application that started it. */
export function outliveStarter(): void {
  const starter = process.ppid;
  const check = setInterval(() => {
    if (!isStillThere(starter)) endLater();
  }, CHECK_MS).unref();
  const endLater = () => {
    clearInterval(check);
    setTimeout(() => process.exit(), LIFE_ALONE_MS);
  };
  // Whoever reads this is gone: the check can't see a starter that left before it began.
  for (const output of [process.stdout, process.stderr]) output.on('error', endLater);
}

/** Windows keeps the number of a parent that has gone; elsewhere an orphan gets another parent. */
function isStillThere(starter: number): boolean {
  if (process.platform !== 'win32') return process.ppid === starter;
  try {
    return process.kill(starter, 0);
  } catch {
    return false;
  }
}
