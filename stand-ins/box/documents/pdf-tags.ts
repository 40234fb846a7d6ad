/*
 * Rebuilds the blocks of a page from its tree of tags. A first pass sorts the page's texts by the
 * id of the marked content they stand in; then the tree is walked and each tag takes its texts out
 * of that shared map. What remains afterwards was named by no tag and is returned apart, so the
 * walk has to be finished before the rest is collected.
 */
import { type Block, headingBlock, tableBlock, textBlock } from './document-blocks.ts';
import type { PdfItem } from './pdf-lines.ts';

interface Tag {
  readonly role: string;
  readonly children: readonly (Tag | { readonly type: string; readonly id: string })[];
}

/** Those that can hold others of them; what has none of them inside is one text. */
const BLOCKS =
  /^(?:Document|Part|Art|Sect|Div|Aside|P|H\d*|Title|BlockQuote|Caption|TOCI?|L|LI|LBody|Table|Note|FENote|Form)$/;

export interface TaggedPage {
  readonly blocks: Block[];
  /** What has no name, and is no mere ornament such as the page's number. */
  readonly unnamed: readonly PdfItem[];
}

/** What a page says by the names that it gives its parts itself. */
export function taggedBlocks(root: Tag | null, items: readonly PdfItem[]): TaggedPage {
  const texts = new Map<string, Extract<PdfItem, { str: string }>[]>();
  // The marked contents around the current item, innermost last. Those without an id are pushed
  // too, so that each end closes the right one.
  const open: { readonly id: string; readonly tag: string | undefined }[] = [];
  for (const item of items) {
    if (!('str' in item)) {
      if (item.type === 'endMarkedContent') open.pop();
      else open.push({ id: item.id ?? '', tag: item.tag });
    } else if (!open.some(({ tag }) => tag === 'Artifact')) {
      // Text belongs to the nearest content around it that has an id, even if others without one
      // lie between.
      const id = open.findLast((one) => one.id !== '')?.id ?? '';
      const known = texts.get(id);
      if (known) known.push(item);
      else texts.set(id, [item]);
    }
  }

  // Taking removes the texts: an id that is named twice gives its text once, and it can't turn up
  // among the unnamed ones.
  const take = (id: string) => {
    const taken = texts.get(id) ?? [];
    texts.delete(id);
    return taken.map(({ str, hasEOL }) => str + (hasEOL ? ' ' : '')).join('');
  };
  const textOf = (tag: Tag): string =>
    tag.children
      .map((child) => {
        if ('role' in child) return child.role === 'Lbl' ? `${textOf(child)} ` : textOf(child);
        return take(child.id);
      })
      .join('');
  // Finds the nearest matching tags and doesn't look inside them, so the rows of a table within a
  // cell aren't counted as rows of the outer table.
  const within = (tag: Tag, names: RegExp): Tag[] =>
    tag.children.flatMap((child) => {
      if (!('role' in child)) return [];
      return names.test(child.role) ? [child] : within(child, names);
    });

  function blocksIn(tag: Tag): Block[] {
    if (tag.role === 'Table') {
      const rows = within(tag, /^TR$/).map((row) => within(row, /^T[HD]$/).map((cell) => squeezed(textOf(cell))));
      return tableBlock(null, rows);
    }
    const [, level] = /^(?:H([1-6]?)|Title)$/.exec(tag.role) ?? [];
    // A plain H and a Title both become level 1, while H3 becomes level 3.
    if (level !== undefined || tag.role === 'Title') return headingBlock(Number(level || 1), textOf(tag));
    if (within(tag, BLOCKS).length === 0) {
      const text = textOf(tag);
      // "• Milk" loses its bullet and is labelled "- ", whereas "2) Milk" or "b. Milk" keeps the
      // mark it has.
      const isBullet = tag.role === 'LI' && !NUMBERED.test(text);
      return textBlock([{ text: isBullet ? text.replace(BULLET, '') : text }], isBullet ? '- ' : '');
    }
    // Texts that hang directly on a tag with blocks inside aren't taken here, so they end up among
    // the unnamed ones.
    return tag.children.flatMap((child) => ('role' in child ? blocksIn(child) : []));
  }

  const blocks = root ? blocksIn(root) : [];
  return { blocks, unnamed: [...texts.values()].flat() };
}

const NUMBERED = /^\s*(?:\d+(?:\.\d+)*|\p{L})[.)]/u;
const BULLET = /^[\s•·▪◦‣–—-]+/;

const squeezed = (text: string) => text.replace(/\s+/g, ' ').trim();
