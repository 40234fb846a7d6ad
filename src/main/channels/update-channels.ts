/*
 * Hands the page's update requests and its turn count to `app.updates`, with fallback answers for
 * a program that has no updater.
 */
import type { App } from '../app.ts';
import type { GroupHandlers, SendListeners } from './register-channels.ts';

export function updateHandlers(app: Pick<App, 'updates'>): GroupHandlers<'update'> {
  return {
    updateState: () => app.updates?.state() ?? { phase: 'none' },
    updateApply: () => app.updates?.apply() ?? { ok: false, message: 'Обновление недоступно.' },
    // Without an updater the answer is plain undefined.
    updateApplyWhenIdle: () => app.updates?.applyWhenIdle(),
  };
}

export function updateListeners(app: Pick<App, 'updates'>): Pick<SendListeners, 'updateTurns'> {
  return {
    updateTurns(count: unknown) {
      // NaN, the infinities and a count sent as text are dropped.
      if (typeof count === 'number' && Number.isFinite(count)) app.updates?.setTurns(count);
    },
  };
}
