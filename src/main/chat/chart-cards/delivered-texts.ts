/*
 * Collects the texts in a chat's history that the model was handed, in the order of messages and
 * parts, leaving out what the person typed and what the model itself wrote.
 */
import { asJsonObject } from '../../../contract/json-object.ts';
import type { EngineMessage } from '../../../shared/chat-session.ts';
import { MARKDOWN_MIME, markdownOfDataUrl } from '../../../shared/markdown-data-url.ts';

/** What the model was given to read: what tools answered, attached documents and the application's own words. */
export function deliveredTexts(history: readonly EngineMessage[]): readonly string[] {
  return history.flatMap(({ info, parts }) =>
    parts.flatMap((part) => {
      // An empty tool output stays an empty text, as only null or undefined goes on to the second
      // source.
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

/**
 * Typed text lacks the synthetic mark and gives null.
 */
function givenText({ type, text, synthetic, mime, url }: EnginePart): unknown {
  if (type === 'text') return synthetic === true ? text : null;
  return type === 'file' && mime === MARKDOWN_MIME && typeof url === 'string' ? markdownOfDataUrl(url) : null;
}
