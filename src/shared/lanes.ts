/** Runs a task after every earlier one of the same lane, and gives its result or its failure. */
export type InLane = <Result>(lane: string, task: () => Promise<Result>) => Promise<Result>;

/** Tasks of one lane run one after another, also after a failure; those of different lanes run side by side. */
export function createLanes(): InLane {
  const ends = new Map<string, Promise<void>>();
  return (lane, task) => {
    const result = (ends.get(lane) ?? Promise.resolve()).then(task);
    const release = () => {
      if (ends.get(lane) === end) ends.delete(lane);
    };
    const end: Promise<void> = result.then(release, release);
    ends.set(lane, end);
    return result;
  };
}
