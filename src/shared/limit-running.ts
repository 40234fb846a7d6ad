export type Limited = <Result>(task: () => Promise<Result>) => Promise<Result>;

/** Runs at most so many tasks at once; the others wait in the order in which they came. */
export function limitRunning(most: number): Limited {
  const waiting: (() => void)[] = [];
  let running = 0;
  return async (task) => {
    if (running < most) running += 1;
    else await new Promise<void>((takeOver) => waiting.push(takeOver));
    try {
      return await task();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else running -= 1;
    }
  };
}
