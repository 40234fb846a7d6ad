/** The working folders that the person has given to chats: only they may be followed to other machines. */
export class GrantedFolders {
  readonly #folders = new Set<string>();

  add(folder: string | null): void {
    if (folder) this.#folders.add(folder);
  }

  list(): readonly string[] {
    return [...this.#folders];
  }
}
