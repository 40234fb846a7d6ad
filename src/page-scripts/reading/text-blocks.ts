export const BLOCK_TAGS = [
  ...[
    'p',
    'li',
    'dd',
    'dt',
    'h1',
    'h2',
    'h3',
    'h4',
    'h5',
    'h6',
    'blockquote',
    'pre',
    'figcaption',
    'caption',
    'legend',
  ],
  ...['summary', 'label', 'div', 'section', 'article', 'main', 'aside', 'nav', 'header', 'footer', 'form', 'fieldset'],
  ...['details', 'ul', 'ol', 'dl', 'table', 'body'],
];
const BLOCKS = BLOCK_TAGS.join();

/** Tables may also be built of other elements that only say by their roles what they are. */
export const TABLES = 'table, [role="grid"], [role="treegrid"], [role="table"]';
export const ROWS = 'tr, [role="row"]';
export const CELLS = 'td, th, [role="gridcell"], [role="cell"], [role="columnheader"], [role="rowheader"]';

const elementAt = (node: Node) => (node.nodeType === Node.ELEMENT_NODE ? (node as Element) : node.parentElement);

export const cellAt = (node: Node) => elementAt(node)?.closest(CELLS) ?? null;

/** The element whose text is read in one piece with this node: a whole row in a table, or one cell with `cells`. */
export function blockOf(node: Node, cells = false): Element | null {
  const element = elementAt(node);
  const cell = cellAt(node);
  return (cell && (cells ? cell : cell.closest(ROWS))) ?? element?.closest(BLOCKS) ?? element;
}
