/** Chats in whose pages the person has done something since the window was opened. */
const chats = new Set<string>();

export const noteBrowserWork = (sessionID: string) => void chats.add(sessionID);

/** Whether something may be lost with the chat's tabs, such as a form that is half filled. */
export const hasBrowserWork = (sessionID: string) => chats.has(sessionID);

/** Addresses that are half written, by the chats in whose browsers they wait. */
export const halfWrittenAddresses = new Map<string, string>();
