import type { Token } from 'markdown-it';

const TASK = /^\[([ xX])\]\s+/;

/** Puts an item's first paragraph right into the item, also in a list with blank lines, and finds its check box. */
export function readListItems(tokens: readonly Token[]): void {
  for (const [index, paragraph] of tokens.entries()) {
    if (paragraph.type !== 'paragraph_open') continue;
    const item = tokens[index - 1];
    const phrase = tokens[index + 1];
    paragraph.hidden = item?.type === 'list_item_open';
    const task = paragraph.hidden ? TASK.exec(phrase?.content ?? '') : null;
    if (!item || !phrase || !task) continue;
    item.meta = { checked: task[1] !== ' ' };
    phrase.content = phrase.content.slice(task[0].length);
  }
}
