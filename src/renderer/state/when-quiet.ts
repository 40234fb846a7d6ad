/** Runs once the calls have been quiet for a while. */
export function whenQuiet(run: () => void, quietMs: number): (() => void) & { cancel(): void } {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => clearTimeout(timer);
  const call = () => {
    cancel();
    timer = setTimeout(run, quietMs);
  };
  return Object.assign(call, { cancel });
}
