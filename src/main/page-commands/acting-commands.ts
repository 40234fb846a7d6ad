/** What stands in a page while the agent acts there. */
// biome-ignore lint/suspicious/noEmptyInterface: its commands follow
export interface ActingCommands {}
