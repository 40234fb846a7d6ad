import { asJsonObject } from '../../../contract/json-object.ts';
import type { EngineMessage } from '../../../shared/chat-session.ts';
import { decodeDataUrl } from '../../../shared/data-url.ts';

/** What the model was given to read: what tools answered, attached documents and the application's own words. */
export function deliveredTexts(history: readonly EngineMessage[]): readonly string[] {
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
  if (type !== 'file' || mime !== 'text/markdown' || typeof url !== 'string') return null;
  const document = decodeDataUrl(url);
  return document && new TextDecoder().decode(document.bytes);
}
