import { asJsonObject } from '../../../contract/json-object.ts';
import type { EngineMessage } from '../../../shared/engine-session.ts';
import { MARKDOWN_MIME, markdownOfDataUrl } from '../../../shared/markdown-data-url.ts';

// A table's passport, which the model reads before it draws, suggests a type of chart for each of its slices.

const HEADING = '# ';
const HINTS_HEADING = '# Chart hints';
/** Only the first type of a line is the suggestion. */
const HINT = /^- (\S+): ([a-z_]+)[,;]/;
const SLICE_IN_TITLE = /agg(?:\.\w+)+/;

/** Chart types by the slice's id in the passport. */
export function suggestedTypes(history: readonly EngineMessage[]): ReadonlyMap<string, ReadonlySet<string>> {
  const types = new Map<string, Set<string>>();
  for (const text of deliveredTexts(history)) {
    let amongHints = false;
    for (const line of text.split('\n')) {
      if (line.startsWith(HEADING)) amongHints = line.trim() === HINTS_HEADING;
      const [, slice, type] = (amongHints && HINT.exec(line)) || [];
      if (!slice || !type) continue;
      const key = sliceKey(slice);
      types.set(key, (types.get(key) ?? new Set()).add(type));
    }
  }
  return types;
}

/** The passport's id of a slice that the model has named in its own way: the title of the slice's data tells it. */
export function passportSliceOf(spec: unknown, slice: string): string | null {
  const { slices, datasets } = asJsonObject(spec);
  const { dataset } = asJsonObject(asJsonObject(slices)[slice]);
  if (typeof dataset !== 'string' || !Array.isArray(datasets)) return null;
  const { title } = asJsonObject(
    datasets.map(asJsonObject).find(({ id, origin }) => id === dataset && origin === 'passport'),
  );
  const [id] = (typeof title === 'string' && SLICE_IN_TITLE.exec(title)) || [];
  return id ? sliceKey(id) : null;
}

/** One id, whichever way it is written. */
export const sliceKey = (id: string): string => id.replaceAll('.', '_');

/** What the model was given to read: what tools answered, attached documents and the application's own words. */
function deliveredTexts(history: readonly EngineMessage[]): readonly string[] {
  return history.flatMap(({ info, parts }) =>
    parts.flatMap((part) => {
      const text = answerOf(part) ?? (info.role === 'user' ? givenText(part) : null);
      return typeof text === 'string' ? [text] : [];
    }),
  );
}

type EnginePart = EngineMessage['parts'][number];

function answerOf({ type, state }: EnginePart): unknown {
  const { status, output } = asJsonObject(state);
  return type === 'tool' && status === 'completed' ? output : null;
}

function givenText({ type, text, synthetic, mime, url }: EnginePart): unknown {
  if (type === 'text') return synthetic === true ? text : null;
  return type === 'file' && mime === MARKDOWN_MIME && typeof url === 'string' ? markdownOfDataUrl(url) : null;
}
