/** The text of a range as one string, and the way back from its places to the page. */
export interface TextMap {
  readonly text: string;
  readonly total: number;
  range(from: number, to: number): Range;
}

interface TextPiece {
  readonly node: Text;
  readonly start: number;
  readonly text: string;
}

export function textMap(range: Range): TextMap {
  const pieces = piecesOf(range);
  const text = pieces.map((piece) => piece.text).join('');
  const placeOf = (offset: number): [Node, number] => {
    let left = offset;
    for (const piece of pieces) {
      // An offset on a seam belongs to the end of the earlier piece: with "ab" and "cd", 2 is the
      // end of "ab" and 3 is place 1 in "cd".
      if (left <= piece.text.length) return [piece.node, piece.start + left];
      left -= piece.text.length;
    }
    // Offsets past the text land at its end. A range without text falls back to the start of its
    // container.
    const last = pieces.at(-1);
    return last ? [last.node, last.start + last.text.length] : [range.commonAncestorContainer, 0];
  };
  return {
    text,
    total: text.length,
    range(from, to) {
      const part = new Range();
      part.setStart(...placeOf(from));
      part.setEnd(...placeOf(to));
      return part;
    },
  };
}

function piecesOf(range: Range): TextPiece[] {
  const pieces: TextPiece[] = [];
  const root = range.commonAncestorContainer;
  const take = (node: Text) => {
    // Only the boundary nodes are cut, and `start` is kept so that `placeOf` can turn a place in
    // the slice into one in the whole node.
    const start = node === range.startContainer ? range.startOffset : 0;
    const end = node === range.endContainer ? range.endOffset : node.data.length;
    pieces.push({ node, start, text: node.data.slice(start, end) });
  };
  // A tree walker never returns its own root from `nextNode`, so a range inside a single text node
  // would come out empty.
  if (root instanceof Text) take(root);
  else {
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    for (let node = walker.nextNode(); node; node = walker.nextNode())
      if (range.intersectsNode(node)) take(node as Text);
  }
  return pieces;
}

/** The one that the cursor paints while it selects. Pages without highlights show none. */
export function highlight(range: Range | null): void {
  // Setting the same name replaces the earlier range, so one selection is painted at a time.
  if (range) CSS.highlights.set('spirit', new Highlight(range));
  else CSS.highlights.delete('spirit');
}
