/*
 * Ends the services in a fixed order, awaiting each before the next, and quits when the last has
 * settled. A failed step becomes a warning, and a part that is null passes as a step with nothing
 * to do.
 */
import { messageOf } from '../../shared/message-of.ts';

interface Closable {
  close(): unknown;
}

export interface ShutdownParts {
  readonly driverListener: Promise<Closable | null>;
  readonly browserTabs: { closeAll(): Promise<void> } | null;
  readonly accounts: { dispose(): Promise<void> };
  readonly engineLog: { idle(): Promise<void> } | null;
  readonly errorReporting: { flush(): Promise<void> };
  quit(): void;
  warn(message: string): void;
}

/** Takes the services apart, one after the other; one that fails doesn't keep the next from ending. Never fails. */
export async function shutDown(parts: ShutdownParts): Promise<void> {
  const { driverListener, browserTabs, accounts, engineLog, errorReporting, quit, warn } = parts;
  // The order written here is the order of ending: Object.entries keeps it for names like these,
  // but would move integer-like names to the front.
  const steps: Readonly<Record<string, () => unknown>> = {
    'driver listener': async () => (await driverListener)?.close(),
    browser: () => browserTabs?.closeAll(),
    account: () => accounts.dispose(),
    'engine log': () => engineLog?.idle(),
    'error reporting': () => errorReporting.flush(),
  };
  for (const [name, step] of Object.entries(steps)) {
    try {
      await step();
    } catch (error) {
      warn(`Shutdown step ${name} failed: ${messageOf(error)}`);
    }
  }
  quit();
}
