import { escapeHtml } from '../../shared/escape-html.ts';
import { addressOf } from '../pictures/picture-source.ts';
import { diagramPicture } from './diagram/diagram-picture.ts';

/** What other programs know how to draw. Of all else only the contents are taken. */
const TAKEN = new Set(
  'P H1 H2 H3 H4 H5 H6 UL OL LI BLOCKQUOTE STRONG EM S U SUP SUB CODE PRE THEAD TBODY TR TH TD'.split(' '),
);
/** About as wide as the text of a page. */
const WIDEST = 600;
const OUTSIDE_ADDRESS = /^(?:https?|mailto):/i;

const LOOKS = ':is(a, strong, em, s, u, sup, sub, code, [role="math"])';
const OUTERMOST_LOOK = `${LOOKS}:not(${LOOKS} *)`;

interface Wanted {
  /** Their pictures, by the elements that hold them. */
  readonly diagrams: ReadonlyMap<Element, string>;
  /** The part that is taken, where it isn't all. */
  readonly part?: Range;
}

/** Drawn texts as documents and letters take them: words, tables and pictures without the page's looks and buttons. */
export async function answerHtml(answers: readonly Element[]): Promise<string> {
  const drawings = answers.flatMap((answer) => [...answer.querySelectorAll<SVGSVGElement>('[role="img"] > svg')]);
  const diagrams = await Promise.all(
    drawings.map(async (drawing) => [drawing, await diagramPicture(drawing).catch(() => '')] as const),
  );
  return answers.map((answer) => htmlOf(answer, { diagrams: new Map(diagrams) })).join('');
}

/** A part of a drawn text, at once: pictures of its diagrams would take their time. */
export function partHtml(part: Range): string {
  const { commonAncestorContainer: common } = part;
  const place = common instanceof Element ? common : common.parentElement;
  const wanted = { diagrams: new Map(), part };
  const code = place?.closest('pre');
  if (code && !part.toString().includes('\n')) return escapeHtml(part.toString());
  // Items and rows are nothing without their list or table, and words look as what they stand in.
  const whole =
    code ??
    place?.closest(OUTERMOST_LOOK) ??
    (place?.matches('ul, ol, table, thead, tbody, tr') ? place.closest('ul, ol, table') : null);
  if (whole) return htmlOf(whole, wanted);
  // Those of a paragraph or a cell go on where they are put.
  return Array.from((place ?? common).childNodes, (child) => htmlOf(child, wanted)).join('');
}

function htmlOf(node: Node, wanted: Wanted): string {
  const { diagrams, part } = wanted;
  if (part && !part.intersectsNode(node)) return '';
  if (node instanceof Text) return escapeHtml(part ? wordsIn(node, part) : node.data);
  if (node instanceof SVGSVGElement) return diagramHtml(node, diagrams);
  if (!(node instanceof HTMLElement) || node.dataset.findSkip !== undefined) return '';
  if (node.role === 'math') return formulaHtml(node);
  const inner = () => Array.from(node.childNodes, (child) => htmlOf(child, wanted)).join('');
  switch (node.tagName) {
    case 'BR':
    case 'HR':
      return `<${node.tagName.toLowerCase()}>`;
    case 'A': {
      const href = node.getAttribute('href') ?? '';
      return OUTSIDE_ADDRESS.test(href) ? `<a href="${escapeHtml(href)}">${inner()}</a>` : inner();
    }
    case 'IMG':
      return pictureHtml(node);
    case 'INPUT':
      return (node as HTMLInputElement).checked ? '☑ ' : '☐ ';
    case 'SUMMARY':
      return `<p><strong>${inner()}</strong></p>`;
    case 'TABLE':
      // Without lines, a table of a document looks like scattered words.
      return `<table border="1" cellspacing="0" cellpadding="4">${inner()}</table>`;
    case 'DIV':
      // The sign of a footnote stands before its first words.
      return node.classList.contains('answer-note') ? `<p>${inner().replace('</sup><p>', '</sup> ')}` : inner();
    default:
      return TAKEN.has(node.tagName) ? `<${tagOf(node)}>${inner()}</${node.tagName.toLowerCase()}>` : inner();
  }
}

function wordsIn(text: Text, { startContainer, startOffset, endContainer, endOffset }: Range): string {
  return text.data.slice(text === startContainer ? startOffset : 0, text === endContainer ? endOffset : undefined);
}

function tagOf({ tagName, dataset, attributes }: HTMLElement): string {
  const start = attributes.getNamedItem('start')?.value;
  const { align } = dataset;
  return `${tagName.toLowerCase()}${start ? ` start="${escapeHtml(start)}"` : ''}${align ? ` align="${escapeHtml(align)}"` : ''}`;
}

/** A formula of one line in the signs that are drawn; any other as it was written, since few programs take formulas. */
function formulaHtml(formula: HTMLElement): string {
  const drawn = formula.querySelector('.katex-html');
  const isLine = drawn !== null && drawn.querySelector('.vlist') === null;
  const text = escapeHtml(isLine ? signsOf(drawn).trim() : (formula.ariaLabel ?? ''));
  return formula.classList.contains('answer-display-formula') ? `<p>${text}</p>` : text;
}

function signsOf(node: Node): string {
  if (node instanceof Element && node.classList.contains('mspace')) return '\u00a0';
  return node instanceof Text ? node.data : Array.from(node.childNodes, signsOf).join('');
}

/** As large as it is shown, with all its points. */
function pictureHtml(image: HTMLElement): string {
  const width = Math.round(Number.parseFloat(image.parentElement?.style.width ?? ''));
  const alt = escapeHtml(image.getAttribute('alt') ?? '');
  return `<img src="${escapeHtml(addressOf(image))}" alt="${alt}"${width > 0 ? ` width="${width}"` : ''}>`;
}

/** Icons are no part of the answer. */
function diagramHtml(drawing: SVGSVGElement, diagrams: Wanted['diagrams']): string {
  const picture = diagrams.get(drawing);
  const width = Math.min(Math.round(drawing.viewBox.baseVal.width), WIDEST);
  return picture ? `<p><img src="${picture}" alt="Схема" width="${width}"></p>` : '';
}
