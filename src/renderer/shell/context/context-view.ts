import type { CatalogModel } from '../../../shared/catalog-model.ts';
import type { ContextBreakdown, NamedTokens } from '../../../shared/context-breakdown.ts';
import { pluralRu, type RussianForms } from '../../../shared/plural-ru.ts';
import type { Searchable } from '../../connectors/connector-list.ts';
import { type ContextFill, contextFill } from '../../turn/messages/context-fill.ts';

type RowKey =
  | 'messages'
  | 'systemTools'
  | 'connectorTools'
  | 'foundBySearch'
  | 'systemPrompt'
  | 'skills'
  | 'connectorInstructions'
  | 'files';

/** One kind of thing that the model is given with each question. */
export interface BreakdownRow {
  readonly key: RowKey;
  readonly name: string;
  readonly fullName?: string;
  readonly tokens: number;
  readonly parts: readonly NamedTokens[];
}

/** How full the model's window is in a chat, and with what. */
export interface ContextView {
  readonly fill: ContextFill;
  /** An estimate, until the first answer after the conversation was summed up. */
  readonly approximate: boolean;
  /** The conversation was summed up, and nobody knows yet what it takes now. */
  readonly sizeUnknown: boolean;
  readonly rows: readonly BreakdownRow[] | null;
  /** Left free for the summing up. */
  readonly reserve: number;
  readonly free: number;
}

export type WindowModel = Pick<CatalogModel, 'contextWindow' | 'maxOutputTokens'>;
type Estimate = NonNullable<ContextBreakdown['estimate']>;

/** Null for a model whose window nobody knows. */
export function contextView(model: WindowModel, used: number, breakdown: ContextBreakdown | null): ContextView | null {
  const { estimate = null, compaction = null } = breakdown ?? {};
  if (!estimate) return viewOf(model, used, null, { sizeUnknown: compaction !== null });
  const rows = scaled(used, estimate);
  if (!compaction || used === 0) return viewOf(model, used, rows);
  if (compaction.summaryTokens === 0) return viewOf(model, used, rows, { sizeUnknown: true });
  const left = afterCompaction(rows, compaction.summaryTokens);
  return viewOf(model, sumOf(left), left, { approximate: true });
}

function viewOf(
  model: WindowModel,
  used: number,
  rows: readonly BreakdownRow[] | null,
  { approximate = false, sizeUnknown = false } = {},
): ContextView | null {
  const fill = contextFill(model, used);
  if (!fill) return null;
  const left = Math.max(0, fill.window - used);
  const reserve = Math.min(fill.window - fill.compactsAt, left);
  return {
    fill: sizeUnknown ? { ...fill, level: 'normal' } : fill,
    approximate,
    sizeUnknown,
    rows,
    reserve,
    free: left - reserve,
  };
}

/** The estimate tells the proportions only; the total is what the model has counted. */
function scaled(total: number, estimate: Estimate): readonly BreakdownRow[] {
  const rows = drafts(estimate);
  const shares = apportion(
    total,
    rows.map(({ tokens }) => tokens),
  );
  return rows.map((row, index) => {
    const tokens = shares[index] ?? 0;
    const ofParts = apportion(
      tokens,
      row.parts.map((part) => part.tokens),
    );
    return { ...row, tokens, parts: row.parts.map(({ name }, place) => ({ name, tokens: ofParts[place] ?? 0 })) };
  });
}

function drafts(estimate: Estimate): readonly BreakdownRow[] {
  const { messages, systemTools, connectorTools, foundBySearch, rules, skills, connectorInstructions, files } =
    estimate;
  const whole = { parts: [] };
  const inParts = (parts: readonly NamedTokens[]) => ({ tokens: sumOf(parts), parts });
  return [
    { key: 'messages', name: 'Сообщения', tokens: messages, ...whole },
    { key: 'systemTools', name: 'Инструменты', fullName: 'Системные инструменты', tokens: systemTools, ...whole },
    { key: 'connectorTools', name: 'Коннекторы', fullName: 'Инструменты коннекторов', ...inParts(connectorTools) },
    ...(foundBySearch > 0
      ? [{ key: 'foundBySearch', name: 'Найдено поиском', tokens: foundBySearch, ...whole } as const]
      : []),
    { key: 'systemPrompt', name: 'Системный промт', ...inParts([{ name: 'Правила Orvanta', tokens: rules }]) },
    { key: 'skills', name: 'Скиллы', ...inParts(skills) },
    {
      key: 'connectorInstructions',
      name: 'Инструкции',
      fullName: 'Инструкции коннекторов',
      tokens: connectorInstructions,
      ...whole,
    },
    { key: 'files', name: 'Файлы', ...inParts(files) },
  ];
}

/** Splits a whole number in proportion to the weights, so that the shares add up to it. */
export function apportion(total: number, weights: readonly number[]): readonly number[] {
  const sum = weights.reduce((so, weight) => so + weight, 0);
  if (sum === 0) return weights.map(() => 0);
  const exact = weights.map((weight) => (weight / sum) * total);
  const shares = exact.map(Math.floor);
  const missing = total - shares.reduce((so, share) => so + share, 0);
  const byRest = exact.map((share, index) => ({ index, rest: share % 1 })).sort((a, b) => b.rest - a.rest);
  const raised = new Set(byRest.slice(0, missing).map(({ index }) => index));
  return shares.map((share, index) => share + (raised.has(index) ? 1 : 0));
}

/** What is left of the rows once a summary stands for the conversation. */
function afterCompaction(rows: readonly BreakdownRow[], summaryTokens: number): readonly BreakdownRow[] {
  return rows.map((row) => {
    if (row.key === 'messages') return { ...row, tokens: summaryTokens };
    return row.key === 'files' || row.key === 'foundBySearch' ? { ...row, tokens: 0, parts: [] } : row;
  });
}

const sumOf = (parts: readonly { readonly tokens: number }[]) => parts.reduce((sum, { tokens }) => sum + tokens, 0);

/** What the tools of the search itself take, which stands in for all tools and skills that it can find. */
export const SEARCH_PART = 'orvanta:search';

const TOOLS: RussianForms = ['инструмент', 'инструмента', 'инструментов'];
const SKILLS: RussianForms = ['навык', 'навыка', 'навыков'];
const REACHABLE: RussianForms = ['доступен', 'доступны', 'доступны'];

/** Tells under a row that the model can find more of its kind. */
export function searchableNote(
  { key }: BreakdownRow,
  rows: readonly BreakdownRow[],
  { tools, skills }: Searchable,
): string | null {
  const [count, forms] =
    key === 'connectorTools' ? [tools, TOOLS] : key === 'skills' ? [skills, SKILLS] : [null, TOOLS];
  if (!count || !searching(rows)) return null;
  return `ещё ${count} ${pluralRu(count, forms)} ${pluralRu(count, REACHABLE)} через поиск`;
}

const searching = (rows: readonly BreakdownRow[]) =>
  rows.some(({ key, parts }) => key === 'connectorTools' && parts.some(({ name }) => name === SEARCH_PART));

/** Of the window; to one decimal below ten percent. */
export function shareLabel(tokens: number, window: number): string {
  const percent = (tokens / window) * 100;
  return percentLabel(percent > 0 && percent < 10 ? percent.toFixed(1).replace('.', ',') : Math.round(percent));
}

export const percentLabel = (percent: number | string) => `${percent}\u00a0%`;

export function summaryLabel({ fill, approximate }: ContextView): string {
  return `${approximate ? 'Примерно ' : ''}${percentLabel(fill.percent)} занято`;
}
