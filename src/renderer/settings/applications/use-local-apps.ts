import { useEffect, useState } from 'react';
import { type Result, refusal } from '../../../shared/result.ts';
import { toast } from '../../kit/toast-store.ts';
import { requestSkillApply } from '../../skills/skill-apply.ts';
import { createObservable, type Observable, useSelected } from '../../state/observable.ts';
import {
  INITIAL_ROW,
  LOCAL_APPS,
  type LocalApp,
  type LocalAppRow,
  type LocalAppStatus,
  toolsOn,
} from '../../wording/local-app-wording.ts';

/** How the person's own programs stand; asked anew each time the key changes. */
export function useLocalApps(apps = LOCAL_APPS, refreshKey: string | null = null): readonly LocalAppRow[] {
  const [rows] = useState(() => createLocalAppRows(apps));
  useEffect(rows.enter, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each key asks anew
  useEffect(rows.ask, [refreshKey]);
  return useSelected(rows, (state) => state.rows);
}

interface LocalAppRows extends Observable<{ readonly rows: readonly LocalAppRow[] }> {
  /** Somebody looks at them, until they call what this gives. */
  enter(): () => void;
  /** Asks each program. What this gives lets go of the answers that are still on their way. */
  ask(): () => void;
}

type Change = Partial<Pick<LocalAppRow, 'status' | 'failure' | 'busy'>>;

function createLocalAppRows(apps: readonly LocalApp[]): LocalAppRows {
  const store = createObservable({ rows: apps.map((app) => ({ ...INITIAL_ROW, app, ...actionsOf(app) })) });
  let isShown = false;
  /** A state that was asked for before an action began may be older than what came of it. */
  let actionsBegun = 0;

  const rowOf = (app: LocalApp) => store.state.rows.find((row) => row.app === app);
  const change = (app: LocalApp, to: Change) =>
    store.set({ rows: store.state.rows.map((row) => (row.app === app ? { ...row, ...to } : row)) });

  async function act(app: LocalApp, action: () => Promise<Change>): Promise<void> {
    actionsBegun += 1;
    change(app, { busy: true, failure: null });
    const outcome = await action();
    change(app, { ...outcome, busy: false });
    // Whoever has gone on elsewhere must not take it for done.
    if (outcome.failure && !isShown) toast({ variant: 'destructive', title: app.name, description: outcome.failure });
  }

  function actionsOf(app: LocalApp): Pick<LocalAppRow, 'toggle' | 'recheck' | 'chooseLocation'> {
    return {
      toggle: (enabled) =>
        act(app, async () => {
          const before = rowOf(app)?.status ?? null;
          const outcome = await switchApp(app, enabled);
          if (outcome.status && toolsOn(outcome.status) !== toolsOn(before)) requestSkillApply();
          return outcome;
        }),
      async recheck() {
        const recheck = app.recheck;
        if (!recheck) return;
        await act(app, () =>
          recheck().then(
            (status) => ({ status }),
            () => ({ failure: `Не удалось проверить ${app.name}.` }),
          ),
        );
      },
      async chooseLocation() {
        const choose = app.chooseLocation;
        if (!choose) return;
        await act(app, async () => {
          const chosen = await choose().catch(() => refusal(`Не удалось выбрать, где лежит ${app.name}.`));
          return chosen ? changeOf(chosen) : {};
        });
      },
    };
  }

  return Object.assign(store, {
    enter() {
      isShown = true;
      return () => {
        isShown = false;
      };
    },
    ask() {
      const begunBefore = actionsBegun;
      let isCurrent = true;
      const take = (app: LocalApp, answer: Change) => {
        if (isCurrent && actionsBegun === begunBefore) change(app, answer);
      };
      for (const { app, busy } of store.state.rows) {
        // What is being changed tells of itself in the end.
        if (busy) continue;
        app.status().then(
          (status) => take(app, { status, failure: null }),
          () => take(app, { failure: `Не удалось узнать, подключён ли ${app.name}.` }),
        );
      }
      return () => {
        isCurrent = false;
      };
    },
  });
}

const changeOf = (answer: Result<LocalAppStatus>): Change =>
  answer.ok ? { status: answer.value } : { failure: answer.reason };

async function switchApp(app: LocalApp, enabled: boolean): Promise<Change> {
  try {
    return changeOf(await app.setEnabled(enabled));
  } catch {
    // It may have been done all the same.
    const status = await app.status().catch(() => null);
    return { ...(status && { status }), failure: `Не удалось изменить подключение ${app.name}.` };
  }
}
