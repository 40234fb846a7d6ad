import { asJsonObject } from '../../../contract/json-object.ts';
import { SHOW_ARTIFACT } from '../../../contract/tool-names.ts';
import { readArtifactReceipt, shownSpecOf } from '../../../shared/artifact-receipt.ts';
import type { EngineMessage } from '../../../shared/chat-session.ts';
import { chartsOf, type WrittenChart } from './charts-of.ts';
import { contextStart } from './context-start.ts';
import { passportSliceOf, sliceKey, suggestedTypes } from './passport-hints.ts';
import { completedCalls } from './tool-calls.ts';

const READ = 'read';

/** Reads the dashboard that the model has written. */
type SpecReader = (input: unknown) => { readonly ok: true; readonly value: unknown } | { readonly ok: false };

/** A chart of a type that has a card: a file that the model should know before it draws one. */
export interface GatedChart extends WrittenChart {
  readonly card: string;
}

interface ChartQuestion {
  /** As the model wrote it. */
  readonly spec: unknown;
  readonly charts: readonly GatedChart[];
  readonly history: readonly EngineMessage[];
  /** Absent for a new dashboard. */
  readonly artifactId?: string | undefined;
  readonly readSpecInput: SpecReader;
  readonly platform?: NodeJS.Platform;
}

/**
 * The charts that the model may not draw yet: it hasn't read their card, the data's passport doesn't suggest them, and the
 * dashboard had none of their type before.
 */
export function chartsWithoutCard(question: ChartQuestion): readonly GatedChart[] {
  const { spec, charts, history, artifactId, readSpecInput, platform = process.platform } = question;
  const ignoresCase = platform === 'win32' || platform === 'darwin';
  const comparable = (path: string) => {
    const slashed = path.replaceAll('\\', '/');
    return ignoresCase ? slashed.toLowerCase() : slashed;
  };
  const suggested = suggestedTypes(history);
  const opened = new Set(openedFiles(history).map(comparable));
  const shown = artifactId === undefined ? new Set() : typesOfDashboard(history, artifactId, readSpecInput);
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

function typesOfDashboard(
  history: readonly EngineMessage[],
  artifactId: string,
  readSpecInput: SpecReader,
): ReadonlySet<string> {
  const types = completedCalls(history, SHOW_ARTIFACT).flatMap(({ input, metadata }) => {
    if (readArtifactReceipt(metadata)?.artifactId !== artifactId) return [];
    const shown = shownSpecOf(input, metadata);
    const read = readSpecInput(shown);
    return chartsOf(read.ok ? read.value : shown).map(({ type }) => type);
  });
  return new Set(types);
}
