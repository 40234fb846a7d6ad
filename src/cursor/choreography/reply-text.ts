/** Mail programs put it above a signature. */
const SIGNATURE = /^\s*--\s*$/;
/** The line above the letter that is answered. */
const WROTE = /(?:wrote|пис(?:ал\p{L}*|ет)|пишет)\s*:?\s*$|\d:\d\d.*:\s*$/iu;

/** Where in a plain text the signature begins, with the line break before it; the end where there is none. */
export function ownLength(text: string): number {
  const at = text.search(/(?:^|\n)-- ?\r?\n/);
  return at < 0 ? text.length : at;
}

/** Takes out what stands in an editor, but for the signature and the letter that is answered, and puts the caret there. */
export function clearOwnText(editable: HTMLElement): void {
  const page = editable.ownerDocument;
  const texts = textsIn(editable);
  const rest = restOf(editable, texts);
  if (!rest) {
    page.execCommand('selectAll');
    page.execCommand('delete');
    return;
  }
  const own = texts.filter((text) => isBefore(text, rest) && /\S/.test(text.data));
  const [first, last] = [own[0], own.at(-1)];
  const selection = page.getSelection();
  if (first && last) {
    selection?.setBaseAndExtent(first, 0, last, last.length);
    page.execCommand('delete');
    return;
  }
  const line = page.createElement('div');
  line.append(page.createElement('br'));
  editable.prepend(line);
  selection?.collapse(line, 0);
}

function textsIn(root: Node): Text[] {
  const texts: Text[] = [];
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  return texts;
}

const isBefore = (node: Node, other: Node) =>
  (node.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;

/** Its first node, or null. A quotation within a text of one's own is none of it. */
function restOf(editable: HTMLElement, texts: readonly Text[]): Node | null {
  const signature = texts.find(({ data }) => SIGNATURE.test(data));
  const isLast = (quote: Element) =>
    texts.every(
      (text) =>
        !/\S/.test(text.data) ||
        !isBefore(quote, text) ||
        text.parentElement?.closest('blockquote') ||
        (signature && !isBefore(text, signature)),
    );
  const quote = Array.from(editable.querySelectorAll('blockquote')).find(isLast);
  if (!quote || (signature && isBefore(signature, quote))) return signature ?? null;
  const above = texts.findLast((text) => isBefore(text, quote) && /\S/.test(text.data));
  return above && WROTE.test(above.data) ? above : quote;
}
