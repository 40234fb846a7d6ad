/*
 * Draws the tools as rows with badges, a group select and a checkbox, and hands each edit to its
 * callbacks without keeping state. The ticks come in as an observable, from which each row picks
 * out whether its own id is there. Both components are memoised, so a tick leaves the list and the
 * other rows alone as long as tools and callbacks keep their identity. While busy is set, the
 * select and the checkbox are disabled.
 */
import { memo } from 'react';
import type { ConnectorToolGroup } from '../../../contract/connectors.ts';
import { withVisibleHiddenCharacters } from '../../../shared/hidden-characters.ts';
import { Select } from '../../kit/select.tsx';
import { AdminBadge } from '../../kit/settings/admin-list.tsx';
import { type Observable, useSelected } from '../../state/observable.ts';
import { GROUP_WORDS, readGroup, TOOL_GROUPS } from '../../wording/tool-approval.ts';
import type { ConnectorToolRecord } from '../connector-records.ts';

/** The tools that an administrator has ticked. */
export interface PickedTools {
  /**
   * Read-only: a tick is made by storing a new set, not by adding to this one.
   */
  readonly ids: ReadonlySet<string>;
}

interface ToolRowsProps {
  readonly tools: readonly ConnectorToolRecord[];
  /**
   * The observable itself and not its ids: a set passed as a prop would differ after each tick and
   * redraw all the rows.
   */
  readonly picked: Observable<PickedTools>;
  readonly busy: boolean;
  readonly onToggle: (id: string) => void;
  /**
   * Takes the whole tool and not just its id, because the change sends its content hash and shows
   * the tool with the new group meanwhile.
   */
  readonly onGroup: (tool: ConnectorToolRecord, group: ConnectorToolGroup) => void;
}

/** A connector may have hundreds: a tick redraws only its own row. */
export const ToolRows = memo(function ToolRows({ tools, ...row }: ToolRowsProps) {
  return (
    <ul aria-label="Инструменты" className="flex flex-col">
      {tools.map((tool) => (
        <ToolRow key={tool.id} tool={tool} {...row} />
      ))}
    </ul>
  );
});

interface ToolRowProps extends Omit<ToolRowsProps, 'tools'> {
  readonly tool: ConnectorToolRecord;
}

const ToolRow = memo(function ToolRow({ tool, picked, busy, onToggle, onGroup }: ToolRowProps) {
  // approved and decidedAt together give three cases: approved, new where nothing was decided yet,
  // and neither badge where it was decided but isn't approved.
  const { id, name, description, approved, decidedAt, missingSince, groupConfirmed, alwaysAsk, group } = tool;
  // The selector gives a boolean, which stays equal for a row whose own tick didn't change:
  // ticking one of 300 tools flips a single value.
  const isPicked = useSelected(picked, ({ ids }) => ids.has(id));
  return (
    <li className="flex items-start gap-4 border-b border-border py-3 [contain-intrinsic-size:auto_4.5rem] [content-visibility:auto] last:border-b-0">
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <span className="font-medium wrap-anywhere">{name}</span>
          {approved && <AdminBadge tone="ok">Одобрен</AdminBadge>}
          {!approved && decidedAt === null && <AdminBadge>Новый</AdminBadge>}
          {missingSince !== null && <AdminBadge tone="warn">Пропал у сервиса</AdminBadge>}
          {!groupConfirmed && <AdminBadge>Группа предложена</AdminBadge>}
          {alwaysAsk && <AdminBadge tone="warn">Спрашивать всегда</AdminBadge>}
        </div>
        <p className="text-small wrap-anywhere whitespace-pre-line text-muted-foreground">
          {description === null ? 'Описания у инструмента нет' : withVisibleHiddenCharacters(description)}
        </p>
      </div>
      <Select
        aria-label={`Группа: ${name}`}
        value={group}
        disabled={busy}
        onChange={({ target }) => onGroup(tool, readGroup(target.value, group))}
        className="w-54 shrink-0"
      >
        {TOOL_GROUPS.map((each) => (
          <option key={each} value={each}>
            {GROUP_WORDS[each]}
          </option>
        ))}
      </Select>
      <input
        type="checkbox"
        aria-label={name}
        checked={isPicked}
        disabled={busy}
        onChange={() => onToggle(id)}
        className="my-2 size-4 shrink-0 accent-primary"
      />
    </li>
  );
});
