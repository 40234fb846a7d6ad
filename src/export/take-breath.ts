/** Lets the page answer to its reader between two pieces of long work. */
export const takeBreath = () => new Promise<void>((goOn) => setTimeout(goOn));
