/** Runs what it is given one after another, in the order of the calls. A run that fails is its caller's affair alone. */
export function oneAtATime(): <Value>(run: () => Promise<Value>) => Promise<Value> {
  let last: Promise<unknown> = Promise.resolve();
  return (run) => {
    const outcome = last.then(run);
    last = outcome.catch(() => {});
    return outcome;
  };
}
