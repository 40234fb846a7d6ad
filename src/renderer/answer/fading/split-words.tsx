import type { ReactNode } from 'react';

/** A piece of text whose words fade in from `freshFrom` on; both offsets count from the start of the phrase. */
export function splitWords(text: string, offset: number, freshFrom: number): ReactNode {
  if (offset + text.length <= freshFrom) return text;
  const nodes: ReactNode[] = [];
  for (const { 0: piece, index } of text.matchAll(/\s+|\S+/g)) {
    const at = offset + index;
    if (at >= freshFrom && piece.trim())
      nodes.push(
        <span key={at} data-answer-word="">
          {piece}
        </span>,
      );
    else if (typeof nodes.at(-1) === 'string') nodes.push(`${nodes.pop()}${piece}`);
    else nodes.push(piece);
  }
  return nodes;
}
