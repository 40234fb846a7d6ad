const STORAGE_KEY = 'orvanta.recent-folders';
const MAX_REMEMBERED = 6;

/** Puts a folder before those that chats were given earlier. */
export function rememberFolder(folder: string): void {
  const others = readRecentFolders().filter((known) => known !== folder);
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify([folder, ...others].slice(0, MAX_REMEMBERED)));
  } catch {
    // A full storage costs the list, not the chat.
  }
}

function readRecentFolders(): readonly string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]');
    return Array.isArray(stored) ? stored.filter((folder) => typeof folder === 'string') : [];
  } catch {
    return [];
  }
}
