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

const elementAt = (node: Node) => (node.nodeType === Node.ELEMENT_NODE ? (node as Element) : node.parentElement);

export const cellAt = (node: Node) => elementAt(node)?.closest('td, th') ?? null;

/** The element whose text is read in one piece with this node: a whole row in a table, or one cell with `cells`. */
export function blockOf(node: Node, cells = false): Element | null {
  const element = elementAt(node);
  const cell = cellAt(node);
  return (cell && (cells ? cell : cell.closest('tr'))) ?? element?.closest(BLOCKS) ?? element;
}
