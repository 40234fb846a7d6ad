/*
 * Holds the rules and the Russian wording for approving a connector's tools in bulk. The picked
 * ids and the wanted direction are narrowed to the tools that would really change; their count
 * goes into the question, the progress and the result. What came of the run is told in full or cut
 * short for a toast. Separately, a budget read from a reply becomes a warning when it is exceeded.
 * The functions keep no state and change none of their arguments.
 */
import type { ConnectorToolGroup } from '../../contract/connectors.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import { pluralRu } from '../../shared/plural-ru.ts';

/**
 * The check on this list accepts only known groups but wouldn't notice one left out; the words
 * below must have all of them.
 */
export const TOOL_GROUPS = ['read', 'write', 'destructive'] as const satisfies readonly ConnectorToolGroup[];

export const GROUP_WORDS = {
  read: 'Чтение',
  write: 'Изменения',
  destructive: 'Удаление и публикация',
} satisfies Record<ConnectorToolGroup, string>;

const CHAT_DELAY = 'В чате изменения появятся в течение нескольких секунд';

/** A connector's tool as far as its approval goes. */
export interface ApprovableTool {
  readonly id: string;
  readonly approved: boolean;
  /** Since when the service no longer offers it. */
  readonly missingSince: string | null;
  readonly groupConfirmed: boolean;
}

/**
 * Searching the list returns its own typed member, so an unknown value can't slip through and
 * becomes the fallback.
 */
export function readGroup(value: unknown, fallback: ConnectorToolGroup): ConnectorToolGroup {
  return TOOL_GROUPS.find((group) => group === value) ?? fallback;
}

/** How many approved tools whoever can reach the most of them has. */
interface ApprovalBudget {
  readonly worstCase: number;
  readonly limit: number;
  readonly over: boolean;
}

/**
 * Both numbers are needed for the sentence, so without either there is no budget. Being over is
 * taken from the reply's own flag and not worked out from the numbers; anything but true counts as
 * not over.
 */
export function readBudget(body: unknown): ApprovalBudget | null {
  const { approvedWorstCase: worstCase, approvedLimit: limit, overLimit } = asJsonObject(body);
  if (typeof worstCase !== 'number' || typeof limit !== 'number') return null;
  return { worstCase, limit, over: overLimit === true };
}

/** Null while there is nothing to warn of. */
export function budgetWords(budget: ApprovalBudget | null): string | null {
  if (!budget?.over) return null;
  const { worstCase, limit } = budget;
  return `Одобренных инструментов больше порога: ${worstCase} при ${limit} — у того, кому доступно больше всех, агент выбирает из слишком длинного списка.`;
}

/**
 * The verb agrees with the approved count and not with the total: «Одобрен 1 из 3», «Одобрено 2 из
 * 3».
 */
export function tallyWords(tools: readonly Pick<ApprovableTool, 'approved'>[]): string {
  if (tools.length === 0) return 'Инструментов не снято';
  const approved = tools.filter((tool) => tool.approved).length;
  return `${pluralRu(approved, ['Одобрен', 'Одобрено', 'Одобрено'])} ${approved} из ${tools.length}`;
}

export const unconfirmedGroups = (tools: readonly Pick<ApprovableTool, 'groupConfirmed'>[]) =>
  tools.filter(({ groupConfirmed }) => !groupConfirmed).length;

export const GROUPS_CONFIRMED = 'Группы подтверждены. В чате они начнут действовать через несколько секунд';

type Picked = ReadonlySet<string>;

export const everyPick = (tools: readonly Pick<ApprovableTool, 'id'>[]): Picked => new Set(tools.map(({ id }) => id));

/**
 * An empty list doesn't count as all picked, though `every` alone would say so.
 */
export const allPicked = (tools: readonly Pick<ApprovableTool, 'id'>[], picked: Picked) =>
  tools.length > 0 && tools.every(({ id }) => picked.has(id));

/** The picked tools that an approval, or taking it back, would change: what is no longer there can't be approved. */
export function wouldChange<Tool extends ApprovableTool>(
  tools: readonly Tool[],
  picked: Picked,
  approve: boolean,
): readonly Tool[] {
  // A tool already in the wanted state is left out, so the result may be shorter than the
  // selection. Being gone matters only when approving; taking approval back still works.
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

interface ApprovalFailure {
  readonly name: string;
  readonly message: string;
}

const failureWords = ({ name, message }: ApprovalFailure) => `Не вышло с ${name}: ${message}`;

/** What came of one approval after another, or of taking them back. */
export interface ApprovalOutcome {
  readonly done: number;
  readonly failures: readonly ApprovalFailure[];
}

/** Null when nothing was tried. */
export function applyWords({ done, failures }: ApprovalOutcome, approve: boolean): string | null {
  const failed = failures.map(failureWords).join('; ');
  // With nothing done there is no change to wait for in the chat, so only the failures are told;
  // with none of those either, the empty text becomes null.
  if (done === 0) return failed || null;
  const summary = approve
    ? `${pluralRu(done, ['Одобрен', 'Одобрено', 'Одобрено'])} ${toolsCount(done)}`
    : `Одобрение снято с ${toolsCount(done, true)}`;
  return [summary, CHAT_DELAY, ...(failed ? [failed] : [])].join('. ');
}

const TOLD_FAILURES = 3;

/** For whoever has gone on elsewhere; null when nothing failed. */
export function failuresInShort({ failures }: ApprovalOutcome): string | null {
  const told = failures.slice(0, TOLD_FAILURES).map(failureWords);
  // Five failures are told as three and «и ещё с 2»; with three or fewer the ending is left out.
  const others = failures.length - told.length;
  return [...told, ...(others > 0 ? [`и ещё с ${others}`] : [])].join('; ') || null;
}
