/** Installs new versions. Does nothing unasked, never goes back to an older version and fetches no second installer. */
export interface UpdaterPort {
  /** What the release folder offers this program; null when nothing. */
  check(
    feedBase: string,
    headers: Readonly<Record<string, string>>,
    signal: AbortSignal,
  ): Promise<{ readonly version: string; readonly links: readonly string[] } | null>;
  /** Fetches what the last check offered. */
  download(onProgress: (percent: number) => void, signal: AbortSignal): Promise<void>;
  /** Whether what was downloaded is installed when the program ends anyway. */
  setInstallOnQuit(on: boolean): void;
  /** Ends the program, installs without questions and starts the new version. Throws when that fails at once. */
  quitAndInstall(): void;
  onError(listener: (error: unknown) => void): void;
}
