import type { Application } from '../../platform/application/application.ts';
import type { AppLifetime } from './app-lifetime.ts';
import { type ShutdownParts, shutDown } from './shut-down.ts';

export interface ProgramEndDeps {
  readonly application: Pick<Application, 'onQuit' | 'quit'>;
  readonly lifetime: Pick<AppLifetime, 'markQuitting'>;
  /** Ends what would only disturb the end: the tray icon, the search for updates. */
  stopWatching(): void;
  /** Writes what isn't on the disk yet, without waiting. Never fails. */
  saveAccount(): void;
  services(): Omit<ShutdownParts, 'quit'>;
}

export interface ProgramEnd {
  /** Takes everything apart as quitting does; whoever installs the new version ends the program. */
  prepareForInstall(): Promise<void>;
}

/** Every way to quit goes through one ordered shutdown; asked once more meanwhile, the program ends at once. */
export function createProgramEnd(deps: ProgramEndDeps): ProgramEnd {
  const { application, lifetime, stopWatching, saveAccount, services } = deps;
  let shuttingDown = false;
  const beginEnd = () => {
    lifetime.markQuitting();
    stopWatching();
  };
  const end = (quit: () => void) => {
    shuttingDown = true;
    saveAccount();
    return shutDown({ ...services(), quit });
  };
  application.onQuit((request) => {
    beginEnd();
    if (shuttingDown) return;
    request.prevent();
    void end(() => application.quit());
  });
  return {
    prepareForInstall() {
      beginEnd();
      return end(() => {});
    },
  };
}
