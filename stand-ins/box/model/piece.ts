/** What a model writes, bit by bit. The next one is asked for when this one has been sent. */
export type Piece =
  | { readonly text: string }
  | { readonly reasoning: string }
  | { readonly call: { readonly tool: string; readonly args: string } }
  | { readonly silentMs: number }
  | { readonly breaksOff: true };

/** Word by word, each with the space behind it. */
export const inWords = (text: string): readonly string[] => text.match(/\S+\s*/g) ?? [];

export function* say(text: string): Iterable<Piece> {
  for (const word of inWords(text)) yield { text: word };
}
