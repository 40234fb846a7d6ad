/** What the scripts in a page know of its forms. */
// biome-ignore lint/suspicious/noEmptyInterface: its commands follow
export interface FormCommands {}
