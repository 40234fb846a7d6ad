/** Whether a text begins with an earlier one. `startsWith` goes letter by letter, which is slow for a long text. */
export const continues = (text: string, earlier: string) => text.slice(0, earlier.length) === earlier;

/** A slice for keeping: a mere one keeps the whole text alive that it was cut from. */
export const detached = (slice: string) => `${slice}\n`.slice(0, -1);

/** Where the line begins in which a place stands. */
export const lineStart = (text: string, at: number) => (at > 0 ? text.lastIndexOf('\n', at - 1) + 1 : 0);
