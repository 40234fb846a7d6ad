import { bridge } from '../../bridge.ts';
import { engineEventHub } from './engine-event-hub.ts';
import { turnActivity } from './turn-activity.ts';

/**
 * For as long as the workspace lives: ends the turns that nobody here follows any more, and tells the main process which
 * ones run, since it must not start the engine anew under them.
 */
export function keepTurnActivity(): () => void {
  const { chat } = bridge();
  const activity = turnActivity();
  const report = () => void chat.reportActiveTurns(activity.sessions()).catch(() => {});
  report();
  const ends = [
    activity.onChange(report),
    engineEventHub().subscribe(({ type, sessionID }) => {
      if (type === 'session.idle' && sessionID) activity.end(sessionID);
    }),
    chat.onEngineStateChanged(({ status }) => {
      if (status !== 'ready') activity.reset();
    }),
  ];
  return () => {
    for (const end of ends) end();
    // Nobody would hear of their ends.
    activity.reset();
  };
}
