/*
 * Lists a connector's tools by group and lets the person set a decision for one tool or for a
 * whole group. The decisions come from the list in `ToolDecisionsContext`, which `useDecisions`
 * rereads on mount and writes through. The panel filters and folds the groups, and each
 * `ToolGroup` passes a pick back up as an input for `decide`. What is shown as decided is computed
 * on each render from the decisions and the tools, not stored here.
 */
import Lock from 'lucide-react/icons/lock';
import { useContext, useEffect, useId, useState } from 'react';
import type { ConnectorToolGroup, ToolDecision, ToolDecisionInput } from '../../../contract/connectors.ts';
import { toggled } from '../../../shared/toggled.ts';
import { Chevron } from '../../kit/chevron.tsx';
import { SearchField } from '../../kit/search-field.tsx';
import { AdminEmpty } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { toast } from '../../kit/toast-store.ts';
import { useSelected } from '../../state/observable.ts';
import { useAskedAgain } from '../../state/use-asked-again.ts';
import { useShown } from '../../state/use-shown.ts';
import { GROUP_WORDS, TOOL_GROUPS } from '../../wording/tool-approval.ts';
import type { ConnectorTool } from '../connector-list.ts';
import { type ToolDecisions, ToolDecisionsContext } from '../tool-decisions.ts';
import { Choice } from './decision-choice.tsx';
import { decisionOfTool, GROUP_HINTS, groupDecision, matchesQuery, toolsOfGroup } from './tool-choices.ts';

const SAVE_FAILED = 'Не удалось сохранить настройку';

/**
 * Stands in until decisions have been read. Every lookup in it misses, so the tools show the
 * defaults of their groups.
 */
const NOTHING_DECIDED: ToolDecisions = new Map();

interface ToolPermissionsPanelProps {
  readonly connectorId: string;
  /** Those that are approved. */
  readonly tools: readonly ConnectorTool[];
  /** In the place of the tools where there are none. */
  readonly emptyWords: string;
}

/** Lets the person decide what the agent may do at a service without asking. */
export function ToolPermissionsPanel({ connectorId, tools, emptyWords }: ToolPermissionsPanelProps) {
  const { decisions, notice, decide } = useDecisions(connectorId);
  const [query, setQuery] = useState('');
  // The groups that change or delete something start unfolded; `read` starts folded.
  const [open, setOpen] = useState<ReadonlySet<ConnectorToolGroup>>(new Set(['write', 'destructive']));
  // This return has to stay below the hooks, which React needs to be called in the same order on
  // each render.
  if (tools.length === 0) return <AdminEmpty>{emptyWords}</AdminEmpty>;

  // A search unfolds every group that has a match. It doesn't touch `open`, so the folds come back
  // when the query is cleared.
  const isSearching = query.trim() !== '';
  const groups = TOOL_GROUPS.map((group) => {
    const ofGroup = toolsOfGroup(tools, group);
    // Both lists are needed. If one of five tools matches, one row is shown, but the heading still
    // counts five and the group's decision is still that of all five.
    return { group, all: ofGroup, matching: ofGroup.filter((tool) => matchesQuery(tool, query)) };
  }).filter(({ matching }) => matching.length > 0);
  return (
    <div className="flex flex-col gap-4">
      <p className="text-small text-muted-foreground">
        Решите, что агенту можно делать в этом коннекторе без вопроса. Настройка ваша и действует на всех ваших
        устройствах; когда агент спрашивает в чате, кнопка «Всегда» меняет её же.
      </p>
      <AdminNotice message={notice} />
      <div className="flex">
        <SearchField
          label="Найти инструмент"
          placeholder={`Найти инструмент — ${tools.length}`}
          value={query}
          onChange={setQuery}
        />
      </div>
      {groups.length === 0 && <AdminEmpty>Ничего не найдено</AdminEmpty>}
      {groups.map(({ group, all, matching }) => (
        <ToolGroup
          key={group}
          {...{ group, connectorId, decisions }}
          all={all}
          shown={isSearching || open.has(group) ? matching : null}
          onToggle={() => setOpen(toggled(open, group))}
          onDecide={decide}
        />
      ))}
      <p className="text-small text-muted-foreground">
        Инструменты, которые администратор не одобрил, здесь не показаны — агенту они недоступны.
      </p>
    </div>
  );
}

/**
 * Joins the shared decisions with what only this panel knows, the words of its last failed save.
 */
function useDecisions(connectorId: string) {
  const list = useContext(ToolDecisionsContext);
  const { decisions, isStale } = useSelected(list, (state) => state);
  const [failure, setFailure] = useState<string | null>(null);
  const shown = useShown();
  // Reads the list again whenever the panel mounts, so that it doesn't rest on what an earlier
  // screen had loaded.
  useEffect(() => void list.reread(), [list]);
  useAskedAgain(isStale, list.reread);
  // A reread that failed may still leave earlier decisions to show. Only when there have been none
  // do the defaults appear, and the notice says which it is.
  const unread = decisions ? 'показаны прежние' : 'показаны значения по умолчанию';
  return {
    decisions: decisions ?? NOTHING_DECIDED,
    notice: failure ?? (isStale ? `Настройки не загрузились — ${unread}` : null),
    // Saves one decision for a tool or a group. A refusal isn't thrown but told, in the notice,
    // where it takes precedence over the one about stale settings.
    async decide(decision: ToolDecisionInput) {
      // A new attempt takes the words of the last failure away before its own result is known.
      setFailure(null);
      const result = await list.decide(connectorId, decision);
      if (result.ok) return;
      const words = `${SAVE_FAILED}: ${result.message}`;
      // The notice is enough while the panel is on screen. `shown` is read after the wait, as the
      // person may have left in the meantime.
      setFailure(words);
      // Whoever has gone on elsewhere must not take a tool for blocked.
      if (!shown.current) toast({ variant: 'destructive', title: words });
    },
  };
}

interface ToolGroupProps {
  readonly group: ConnectorToolGroup;
  readonly connectorId: string;
  readonly decisions: ToolDecisions;
  /**
   * The whole group whatever the search says: the count and the group's decision are taken from
   * it.
   */
  readonly all: readonly ConnectorTool[];
  /** Null while the group is folded. */
  readonly shown: readonly ConnectorTool[] | null;
  readonly onToggle: () => void;
  /**
   * The promise matters: `Choice` keeps its button busy until it settles.
   */
  readonly onDecide: (decision: ToolDecisionInput) => Promise<void>;
}

/**
 * The group's own `Choice` is never locked, even if some of its tools always ask. Allowing such a
 * group leaves those tools on `ask`, and the heading then shows `mixed`.
 */
function ToolGroup({ group, connectorId, decisions, all, shown, onToggle, onDecide }: ToolGroupProps) {
  // Ties the heading's button to its list. The list element stays in the page while folded, hidden
  // and without rows, so that `aria-controls` has something to point at.
  const listId = useId();
  const title = GROUP_WORDS[group];
  // Fixes what the decision is about and leaves the decision open: `pickOf({ tool: 'find' })`
  // called with `ask` sends `{ tool: 'find', decision: 'ask' }`.
  const pickOf = (about: { readonly tool: string } | { readonly group: ConnectorToolGroup }) => {
    return (decision: ToolDecision) => onDecide({ ...about, decision });
  };
  return (
    <section aria-label={title} className="rounded-card border border-border">
      <div className="flex items-center gap-3 pr-3">
        <button
          type="button"
          aria-expanded={shown !== null}
          aria-controls={listId}
          onClick={onToggle}
          className="flex min-w-0 flex-1 items-center gap-2 rounded-card py-2.5 pl-3 text-left -outline-offset-2"
        >
          <Chevron open={shown !== null} />
          <span className="min-w-0">
            <span className="block font-medium">{title}</span>
            <span className="block text-small text-muted-foreground">{`${all.length} · ${GROUP_HINTS[group]}`}</span>
          </span>
        </button>
        <Choice
          current={groupDecision(connectorId, all, decisions)}
          label={`Группа «${title}»`}
          locked={false}
          onPick={pickOf({ group })}
        />
      </div>
      <ul id={listId} hidden={shown === null} className="border-t border-border px-3">
        {shown?.map((tool) => (
          <li key={tool.name} className="flex items-center gap-3 border-b border-border py-2 last:border-b-0">
            <div className="min-w-0 flex-1">
              <p className="wrap-anywhere">{tool.name}</p>
              <p title={tool.description ?? undefined} className="line-clamp-2 text-small text-muted-foreground">
                {tool.description ?? 'Описания у инструмента нет'}
              </p>
              {tool.alwaysAsk && (
                <p className="flex items-center gap-1.5 text-caption text-muted-foreground">
                  <Lock aria-hidden="true" size={12} />
                  Администратор: спрашивать всегда
                </p>
              )}
            </div>
            <Choice
              current={decisionOfTool(connectorId, tool, decisions)}
              label={tool.name}
              locked={tool.alwaysAsk}
              onPick={pickOf({ tool: tool.name })}
            />
          </li>
        ))}
      </ul>
    </section>
  );
}
