/*
 * Shows a connector's tools and lets an administrator tick some, approve them or withdraw the
 * approval. The list comes from useAdminList, the ticks live in an observable beside it, and
 * changes run through useToolChanges, which rereads the list after each one while the panel is
 * shown. From list and ticks each render works out what either button would change. Pressing one
 * only stores a plan; confirming the dialog carries it out, whereas group changes run without a
 * question. While a change is busy, the rows and the buttons that change tools are off.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { toggled } from '../../../shared/toggled.ts';
import { Button } from '../../kit/button.tsx';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { AdminProgress } from '../../kit/progress-line.tsx';
import { AdminAction, AdminEmpty } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { useAdminList } from '../../organisation/use-admin-list.ts';
import { createObservable, useSelected } from '../../state/observable.ts';
import {
  allPicked,
  budgetWords,
  confirmWords,
  everyPick,
  readBudget,
  tallyWords,
  unconfirmedGroups,
  wouldChange,
} from '../../wording/tool-approval.ts';
import { type ConnectorToolRecord, readConnectorTools } from '../connector-records.ts';
import { type PickedTools, ToolRows } from './tool-rows.tsx';
import { type ApprovalPlan, useToolChanges } from './use-tool-changes.ts';

interface ConnectorToolsPanelProps {
  readonly connectorId: string;
  /** When the service was last asked what it offers. */
  readonly checkedAt: string | null;
  /** In the place of the tools where there are none. */
  readonly emptyWords: string;
  /** The chats have other tools now. */
  readonly onApplied: () => void;
}

const UNREADABLE = 'Сервер ответил не тем — список инструментов не разобрать';

/**
 * Where no tools can be read, that result is passed on as it is, and the budget is worked out only
 * beside readable tools. An empty array is truthy, so a connector without tools still counts as
 * read.
 */
function readToolList(body: unknown) {
  const tools = readConnectorTools(body);
  return tools && { tools, budget: budgetWords(readBudget(body)) };
}

/**
 * One shared array for as long as there is no list: a fresh one in each render would change listed
 * every time, and with it the memo and the effect that depend on it.
 */
const NO_TOOLS: readonly ConnectorToolRecord[] = [];

/** Which of a connector's tools the agent may have at all. */
export function ConnectorToolsPanel({ connectorId, checkedAt, emptyWords, onApplied }: ConnectorToolsPanelProps) {
  const { value, failure, reread } = useAdminList('connectorTools', readToolList, {
    params: { id: connectorId },
    unreadable: UNREADABLE,
  });
  // Starts with the value of the first render, so mounting asks for no extra read; later a changed
  // checkedAt does. It is brought up to date on each run, so a run caused only by a new reread
  // function doesn't read again.
  const known = useRef(checkedAt);
  useEffect(() => {
    if (known.current !== checkedAt) void reread();
    known.current = checkedAt;
  }, [checkedAt, reread]);
  const panel = useRef<HTMLDivElement>(null);
  useKeptFocus(panel, 'button');
  // The ticks are in an observable so that each row can subscribe to its own. The observable stays
  // the same object while the panel lives, so a tick doesn't change the props of ToolRows.
  const [picks] = useState(() => createObservable<PickedTools>({ ids: new Set() }));
  const picked = useSelected(picks, ({ ids }) => ids);
  const [plan, setPlan] = useState<ApprovalPlan | null>(null);
  const changes = useToolChanges(connectorId, reread, onApplied);
  const { busy, notice, regrouped } = changes;

  const listed = value?.tools ?? NO_TOOLS;
  // Lays the tool with its new group over the listed one while that change is under way, so the
  // select doesn't jump back. With no regrouping the very same array comes out, which keeps the
  // memo of the rows working.
  const tools = useMemo(
    () => (regrouped ? listed.map((tool) => (tool.id === regrouped.id ? regrouped : tool)) : listed),
    [listed, regrouped],
  );
  // Drops the ticks that the list no longer offers: with a, b and c ticked and b gone, 2 of 3 ids
  // are kept and a new set is stored. When nothing was lost nothing is set, so subscribers aren't
  // stirred.
  useEffect(() => {
    const known = everyPick(listed);
    const { ids } = picks.state;
    const kept = [...ids].filter((id) => known.has(id));
    if (kept.length < ids.size) picks.set({ ids: new Set(kept) });
  }, [listed, picks]);

  // Reads the ticks at the time of the click, so the callback needn't depend on them. If it did,
  // each tick would make a new function and redraw all the rows.
  const toggle = useCallback((id: string) => picks.set({ ids: toggled(picks.state.ids, id) }), [picks]);

  // Only while there is neither a list nor a failure does a waiting line replace the panel.
  // Further down the two are drawn independently, so a failure can stand above a list.
  if (value === null && failure === null) {
    return (
      <div ref={panel}>
        <AdminEmpty>Читаем список инструментов…</AdminEmpty>
      </div>
    );
  }
  // The same ticks serve both directions, each keeping only the tools that it would change. An
  // empty result turns its button off, so no plan is made for nothing.
  const [toApprove, toWithdraw] = [wouldChange(tools, picked, true), wouldChange(tools, picked, false)];
  const isAllPicked = allPicked(tools, picked);
  return (
    <div ref={panel} className="flex flex-col gap-3">
      {failure !== null && (
        <div className="flex flex-col items-start gap-2">
          <AdminNotice message={failure} />
          <AdminAction label="Попробовать снова" onClick={() => void reread()} />
        </div>
      )}
      {value?.budget && (
        <div>
          <AdminNotice message={value.budget} />
        </div>
      )}
      {value && (
        <div className="flex min-h-8 items-center justify-between gap-3 text-small text-muted-foreground">
          {tallyWords(tools)}
          {tools.length > 0 && (
            <AdminAction
              label={isAllPicked ? 'Снять выделение' : 'Выделить все'}
              disabled={busy}
              onClick={() => picks.set({ ids: isAllPicked ? new Set() : everyPick(tools) })}
            />
          )}
        </div>
      )}
      {value?.tools.length === 0 && <AdminEmpty>{emptyWords}</AdminEmpty>}
      {tools.length > 0 && <ToolRows {...{ tools, busy }} picked={picks} onToggle={toggle} onGroup={changes.regroup} />}
      {(tools.length > 0 || notice?.words) && (
        <div className="sticky -bottom-5 -mx-6 -mb-5 flex flex-col gap-3 border-t border-border bg-card px-6 py-3">
          {notice && <AdminNotice message={notice.words} tone={notice.tone} />}
          <AdminProgress message={changes.progress} />
          {tools.length > 0 && (
            <div className="flex flex-wrap items-center gap-2">
              <Button
                look="primary"
                size="small"
                off={busy || toApprove.length === 0}
                onClick={() => setPlan({ tools: toApprove, approve: true })}
              >
                Одобрить выделенное
              </Button>
              <Button
                look="outline"
                size="small"
                off={busy || toWithdraw.length === 0}
                onClick={() => setPlan({ tools: toWithdraw, approve: false })}
              >
                Снять одобрение
              </Button>
              <Button size="small" off={busy || unconfirmedGroups(tools) === 0} onClick={changes.confirmGroups}>
                Подтвердить группы
              </Button>
            </div>
          )}
        </div>
      )}
      {plan && (
        <ConfirmDialog
          title={confirmWords(plan.tools.length, plan.approve)}
          body={
            plan.approve
              ? 'Одобренные инструменты станут доступны агенту — он сможет их звать.'
              : 'Снятые с одобрения инструменты агенту больше не достанутся.'
          }
          confirmLabel={plan.approve ? 'Одобрить' : 'Снять'}
          cancelLabel="Отмена"
          busy={false}
          onConfirm={() => {
            // Hundreds take a while: whoever wants to go on elsewhere finds no question in the way.
            setPlan(null);
            // plan is the value that this render closed over, so clearing the state first doesn't
            // take it away. Nothing waits for the promise: progress and outcome come back through
            // changes.
            void changes.apply(plan);
          }}
          onCancel={() => setPlan(null)}
        />
      )}
    </div>
  );
}
