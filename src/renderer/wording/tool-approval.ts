import type { ConnectorToolGroup } from '../../contract/connectors.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import { pluralRu } from '../../shared/plural-ru.ts';

export const TOOL_GROUPS = ['read', 'write', 'destructive'] as const satisfies readonly ConnectorToolGroup[];

export const GROUP_WORDS = {
  read: 'Чтение',
  write: 'Изменения',
  destructive: 'Удаление и публикация',
} satisfies Record<ConnectorToolGroup, string>;

export const CHAT_DELAY = 'В чате изменения появятся в течение нескольких секунд';

/** A connector's tool as far as its approval goes. */
export interface ApprovableTool {
  readonly id: string;
  readonly approved: boolean;
  /** Since when the service no longer offers it. */
  readonly missingSince: string | null;
  readonly groupConfirmed: boolean;
}

export function readGroup(value: unknown, fallback: ConnectorToolGroup): ConnectorToolGroup {
  return TOOL_GROUPS.find((group) => group === value) ?? fallback;
}

/** How many approved tools whoever can reach the most of them has. */
interface ApprovalBudget {
  readonly worstCase: number;
  readonly limit: number;
  readonly over: boolean;
}

export function readBudget(body: unknown): ApprovalBudget | null {
  const { approvedWorstCase: worstCase, approvedLimit: limit, overLimit } = asJsonObject(body);
  if (typeof worstCase !== 'number' || typeof limit !== 'number') return null;
  return { worstCase, limit, over: overLimit === true };
}

export function tallyWords(tools: readonly Pick<ApprovableTool, 'approved'>[]): string {
  if (tools.length === 0) return 'Инструментов не снято';
  const approved = tools.filter((tool) => tool.approved).length;
  return `${pluralRu(approved, ['Одобрен', 'Одобрено', 'Одобрено'])} ${approved} из ${tools.length}`;
}

export const unconfirmedGroups = (tools: readonly Pick<ApprovableTool, 'groupConfirmed'>[]) =>
  tools.filter(({ groupConfirmed }) => !groupConfirmed).length;

export const confirmGroupsWords = () => 'Группы подтверждены. В чате они начнут действовать через несколько секунд';

type Picked = ReadonlySet<string>;

export function togglePick(picked: Picked, id: string): Picked {
  const next = new Set(picked);
  if (!next.delete(id)) next.add(id);
  return next;
}

export const everyPick = (tools: readonly Pick<ApprovableTool, 'id'>[]): Picked => new Set(tools.map(({ id }) => id));

export const allPicked = (tools: readonly Pick<ApprovableTool, 'id'>[], picked: Picked) =>
  tools.length > 0 && tools.every(({ id }) => picked.has(id));

/** The picked tools that an approval, or taking it back, would change: what is no longer there can't be approved. */
export function wouldChange<Tool extends ApprovableTool>(
  tools: readonly Tool[],
  picked: Picked,
  approve: boolean,
): readonly Tool[] {
  return tools.filter(
    ({ id, approved, missingSince }) => picked.has(id) && approved !== approve && !(approve && missingSince !== null),
  );
}

/** `of` is for after «с». */
export function toolsCount(count: number, of = false): string {
  const forms = of
    ? (['инструмента', 'инструментов', 'инструментов'] as const)
    : (['инструмент', 'инструмента', 'инструментов'] as const);
  return `${count} ${pluralRu(count, forms)}`;
}

export const confirmWords = (count: number, approve: boolean) =>
  approve ? `Одобрить ${toolsCount(count)}?` : `Снять одобрение с ${toolsCount(count, true)}?`;

export const progressWords = (finished: number, total: number, approve: boolean) =>
  `${approve ? 'Одобряем' : 'Снимаем одобрение'}: ${finished} из ${total}…`;
