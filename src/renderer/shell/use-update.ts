import { useEffect, useState } from 'react';
import type { UpdateOutcome, UpdateState } from '../../shared/update-state.ts';
import { bridge } from '../page-bridge.ts';
import { useApplicationInfo } from '../state/use-application-info.ts';

const NONE: UpdateState = { phase: 'none' };
const FAILED: UpdateOutcome = { ok: false, message: 'Не удалось обновить. Попробуйте ещё раз.' };

/** The newer version of the program, if there is one, and how it is installed. */
export function useUpdate() {
  const [state, setState] = useState(NONE);
  const boxNewer = useApplicationInfo()?.contractVerdict === 'box_newer';

  useEffect(() => {
    const { update } = bridge();
    let pushed = false;
    const stop = update.onChanged((next) => {
      pushed = true;
      setState(next);
    });
    update.state().then(
      (answer) => {
        if (!pushed) setState(answer);
      },
      // The next push tells.
      () => {},
    );
    return stop;
  }, []);

  return {
    state,
    /** The server speaks a newer contract than this program. */
    boxNewer,
    apply: () =>
      bridge()
        .update.apply()
        .catch((): UpdateOutcome => FAILED),
    /** As soon as no turn runs. */
    applyWhenIdle: () => bridge().update.applyWhenIdle(),
  };
}
