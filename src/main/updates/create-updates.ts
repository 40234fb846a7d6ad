/*
 * Builds the update controller and ties it to the application's resume event and to the caller's
 * listener. A build that isn't packaged gets a stand-still controller with the same methods, so
 * callers needn't tell the two apart.
 */
import type { Desktop } from '../../platform/desktop.ts';
import type { ServerAddress } from '../../shared/server-address.ts';
import type { UpdateState } from '../../shared/update-state.ts';
import type { Logger } from '../log/logger.ts';
import { createUpdateController, type UpdateController } from './update-controller.ts';

interface UpdatesDeps {
  readonly desktop: Pick<Desktop, 'application' | 'opener'>;
  readonly logger: Logger;
  serverAddress(): ServerAddress;
  prepareForInstall(): Promise<void>;
  onChanged(state: UpdateState): void;
}

/** Finds newer versions once it is started; a development build has none to find. */
export function createUpdates({ onChanged, ...deps }: UpdatesDeps): UpdateController {
  const { application } = deps.desktop;
  if (!application.packaged) return noUpdates;
  const updates = createUpdateController({ ...deps, updater: null });
  // Handed over as a bare function, so checkOnFocus must work without its this.
  application.onResume(updates.checkOnFocus);
  updates.subscribe(onChanged);
  return updates;
}

/**
 * Subscribing still returns a function to unsubscribe, and apply resolves with a refusal instead
 * of rejecting.
 */
const noUpdates: UpdateController = {
  start() {},
  stop() {},
  state: () => ({ phase: 'none' }),
  subscribe: () => () => {},
  checkOnFocus() {},
  addressChanged() {},
  setTurns() {},
  applyWhenIdle() {},
  apply: async () => ({ ok: false, message: 'Обновление недоступно.' }),
};
