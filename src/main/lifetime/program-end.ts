import type { Application } from '../../platform/application/application.ts';
import { isPressed } from '../../platform/menus/accelerator.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';

/** How the program ends: whoever starts a service adds how it ends. */
export interface ProgramEnd {
  readonly isQuitting: boolean;
  /** The services end one after the other, the last one added first. */
  add(name: string, end: () => unknown): void;
  /** Writes what isn't on the disk yet, at once: the system may leave no time for more. */
  saveFirst(save: () => void): void;
  /** Takes everything apart as quitting does; whoever installs the new version ends the program. */
  prepareForInstall(): Promise<void>;
}

interface ProgramEndDeps {
  readonly application: Pick<Application, 'onQuit' | 'onSessionEnd' | 'quit'>;
  readonly logger: Logger;
}

/** Every way to quit goes through one ordered shutdown; asked once more meanwhile, the program ends at once. */
export function createProgramEnd({ application, logger }: ProgramEndDeps): ProgramEnd {
  const services: { readonly name: string; readonly end: () => unknown }[] = [];
  const saves: (() => void)[] = [];
  let quitting = false;
  let shuttingDown = false;

  const saveNow = () => {
    quitting = true;
    for (const save of saves) {
      try {
        save();
      } catch (error) {
        logger.error(`The account's data could not be saved before the end: ${messageOf(error)}`);
      }
    }
  };

  /** One that fails doesn't keep the next from ending. */
  const shutDown = async () => {
    shuttingDown = true;
    saveNow();
    for (const { name, end } of services.toReversed()) {
      try {
        await end();
      } catch (error) {
        logger.warn(`Shutdown step ${name} failed: ${messageOf(error)}`);
      }
    }
  };

  application.onQuit((request) => {
    quitting = true;
    if (shuttingDown) return;
    request.prevent();
    void shutDown().then(application.quit);
  });
  application.onSessionEnd(saveNow);

  return {
    get isQuitting() {
      return quitting;
    },
    add: (name, end) => void services.push({ name, end }),
    saveFirst: (save) => void saves.push(save),
    prepareForInstall: shutDown,
  };
}

const CTRL_Q = { code: 'KeyQ', control: true };

/** Ctrl+Q ends the program from any page; on macOS the system's menu does it. */
export function quitByShortcut(application: Application): void {
  if (process.platform === 'darwin') return;
  application.onPage((page) => {
    page.swallowKeys([CTRL_Q]);
    page.onKey((press) => {
      if (press.type === 'down' && !press.repeat && isPressed(CTRL_Q, press)) application.quit();
    });
  });
}
