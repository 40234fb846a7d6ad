/** How the scripts in a page read it. */
// biome-ignore lint/suspicious/noEmptyInterface: its commands follow
export interface ReadingCommands {}
