import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { asJsonObject } from '../../../contract/json-object.ts';
import { SHOW_ARTIFACT } from '../../../contract/tool-names.ts';
import { readArtifactReceipt, shownSpecOf } from '../../../dashboard-spec/artifact-receipt.ts';
import { writtenSpec } from '../../../dashboard-spec/input/read-spec-input.ts';
import { completedCalls } from '../../../shared/completed-calls.ts';
import type { EngineMessage } from '../../../shared/engine-session.ts';
import { passportSliceOf, sliceKey, suggestedTypes } from './passport-hints.ts';

// A chart type may have a card: a file among the skills that the model should read before it draws such a chart.

const CARDS = join('dashboard', 'references', 'catalog', 'charts');
const READ = 'read';

/** Finds the card of a chart type in the engine's folder of skills; null for a type that has none. */
export function provisionedChartCards(
  skillsFolder: string,
  chartTypes: readonly string[],
): (type: string) => string | null {
  return (type) => {
    const card = join(skillsFolder, CARDS, `${type}.md`);
    return chartTypes.includes(type) && existsSync(card) ? card : null;
  };
}

/** A chart of a dashboard, as the model wrote it; empty texts stand for what it left out. */
interface WrittenChart {
  readonly block: string;
  readonly type: string;
  readonly slice: string;
}

export function chartsOf(spec: unknown): readonly WrittenChart[] {
  const { blocks } = asJsonObject(spec);
  if (!Array.isArray(blocks)) return [];
  return blocks.flatMap((written: unknown) => {
    const { kind, id, chart } = asJsonObject(written);
    const { type, slice } = asJsonObject(chart);
    if (kind !== 'chart' || typeof type !== 'string') return [];
    return [{ block: typeof id === 'string' ? id : '', type, slice: typeof slice === 'string' ? slice : '' }];
  });
}

interface ChartWithCard extends WrittenChart {
  readonly card: string;
}

interface ChartQuestion {
  /** As the model wrote it. */
  readonly spec: unknown;
  readonly charts: readonly ChartWithCard[];
  readonly history: readonly EngineMessage[];
  /** Absent for a new dashboard. */
  readonly artifactId?: string | undefined;
  readonly platform?: NodeJS.Platform;
}

/**
 * The charts that the model may not draw yet: it hasn't read their card, the data's passport doesn't suggest them, and the
 * dashboard had none of their type before.
 */
export function chartsWithoutCard(question: ChartQuestion): readonly ChartWithCard[] {
  const { spec, charts, history, artifactId, platform = process.platform } = question;
  const ignoresCase = platform === 'win32' || platform === 'darwin';
  const comparable = (path: string) => {
    const slashed = path.replaceAll('\\', '/');
    return ignoresCase ? slashed.toLowerCase() : slashed;
  };
  const suggested = suggestedTypes(history);
  const opened = new Set(openedFiles(history).map(comparable));
  const shown = artifactId === undefined ? new Set() : typesOfDashboard(history, artifactId);
  return charts.filter(({ card, type, slice }) => {
    const slices = [sliceKey(slice), passportSliceOf(spec, slice)];
    const isSuggested = slices.some((id) => id !== null && suggested.get(id)?.has(type));
    return !(opened.has(comparable(card)) || shown.has(type) || isSuggested);
  });
}

/** What the model has read and still sees. */
function openedFiles(history: readonly EngineMessage[]): readonly string[] {
  return completedCalls(history.slice(contextStart(history)), READ).flatMap(({ input, time }) => {
    const { filePath } = asJsonObject(input);
    return typeof filePath === 'string' && !asJsonObject(time).compacted ? [filePath] : [];
  });
}

function typesOfDashboard(history: readonly EngineMessage[], artifactId: string): ReadonlySet<string> {
  const types = completedCalls(history, SHOW_ARTIFACT).flatMap(({ input, metadata }) => {
    if (readArtifactReceipt(metadata)?.artifactId !== artifactId) return [];
    return chartsOf(writtenSpec(shownSpecOf(input, metadata))).map(({ type }) => type);
  });
  return new Set(types);
}

/** The place of the first message that the model still sees: a summary stands for those before it. */
function contextStart(history: readonly EngineMessage[]): number {
  const summedUp = new Set(history.filter(isWrittenSummary).map(({ info }) => info.parentID));
  const place = history.findLastIndex(
    (message) => message.info.role === 'user' && summedUp.has(message.info.id) && compactionIn(message),
  );
  const request = history[place];
  if (!request) return 0;
  const firstKept = compactionIn(request)?.tail_start_id;
  if (typeof firstKept !== 'string') return place;
  return Math.max(
    0,
    history.findIndex(({ info }) => info.id === firstKept),
  );
}

const compactionIn = ({ parts }: EngineMessage) => parts.find(({ type }) => type === 'compaction');

const isWrittenSummary = ({ info }: EngineMessage) =>
  info.role === 'assistant' && info.summary && info.finish && !info.error;
