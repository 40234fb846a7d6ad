/** Installs a new version of the program, where the system and the build can. */
export interface Updater {
  readonly available: boolean;
  /** Takes a downloaded installer; fails where `available` is false. */
  install(installer: string): Promise<void>;
}
