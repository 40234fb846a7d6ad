/** Around each match in an excerpt. */
export const TRANSCRIPT_MATCH_START = '\u0002';
export const TRANSCRIPT_MATCH_END = '\u0003';

export interface SnippetPiece {
  text: string;
  matched: boolean;
}

export function snippetPieces(snippet: string): SnippetPiece[] {
  const pieces: SnippetPiece[] = [];
  let text = '';
  let matched = false;
  // Must run before `matched` changes, since the collected text belongs to the old state.
  const endPiece = () => {
    if (text !== '') pieces.push({ text, matched });
    text = '';
  };
  for (const character of snippet) {
    if (character !== TRANSCRIPT_MATCH_START && character !== TRANSCRIPT_MATCH_END) {
      text += character;
      continue;
    }
    endPiece();
    matched = character === TRANSCRIPT_MATCH_START;
  }
  // The tail after the last marker has nothing else to close it.
  endPiece();
  return pieces;
}
