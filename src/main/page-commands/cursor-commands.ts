/** How the agent's cursor moves in a page. */
// biome-ignore lint/suspicious/noEmptyInterface: its commands follow
export interface CursorCommands {}
