const told = new Set<string>();

/** Folders are read at every question; what is wrong there is said when it is first seen. */
export function warnOnce(text: string): void {
  if (told.has(text)) return;
  told.add(text);
  console.warn(text);
}
