import type { MessagePart } from '../../thread-runtime/thread-message.ts';

export const saysSomething = (part: MessagePart) => part.type === 'text' && part.text.trim() !== '';

/** For each part, whether the answer went on after it: with text, or with calls that were made later. */
export function continuedAfter(parts: readonly MessagePart[]): readonly boolean[] {
  const continued: boolean[] = [];
  const laterCalls = new Set<string | undefined>();
  let laterText = false;
  for (const part of parts.toReversed()) {
    const step = part.type === 'tool-call' ? part.artifact?.step : undefined;
    const madeTogether = step !== undefined && laterCalls.has(step) ? 1 : 0;
    continued.push(laterText || laterCalls.size > madeTogether);
    if (part.type === 'tool-call') laterCalls.add(step);
    else laterText ||= saysSomething(part);
  }
  return continued.reverse();
}
