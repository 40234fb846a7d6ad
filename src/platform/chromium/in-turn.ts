/** Lets tasks run one after another, in the order of the calls. One that fails costs the later ones nothing. */
export function createTurns(): (task: () => Promise<void>) => Promise<void> {
  let last = Promise.resolve();
  return (task) => {
    last = last.then(task, task);
    return last;
  };
}
