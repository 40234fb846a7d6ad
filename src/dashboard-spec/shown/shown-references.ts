import type { ShownBlock } from './shown-spec.ts';

// What a block of the shown record refers to: the values it shows, and where its numbers come from.

/** Those in which values can stand. */
export function textsOf(block: ShownBlock): readonly string[] {
  switch (block.kind) {
    case 'chart':
      return [block.chart.title, block.chart.subtitle ?? ''];
    case 'insight':
      return [block.title, block.body ?? '', block.condition ?? ''];
    case 'note':
      return [block.text];
    case 'section':
    case 'number':
    case 'table':
      return [block.title];
  }
}

interface ValuePlaceholders {
  /** Of the values that stand in the text. */
  readonly ids: readonly string[];
  /** What the reader would see with its braces. */
  readonly unreadable: readonly string[];
}

/** Finds each `{{id}}`, in whose place a value is shown. */
export function valuePlaceholders(text: string): ValuePlaceholders {
  const ids: string[] = [];
  const unreadable: string[] = [];
  const rest = text.replaceAll(/\{\{([^{}]*)\}\}/g, (placeholder, inner: string) => {
    const id = inner.trim();
    if (/^\S+$/.test(id)) ids.push(id);
    else unreadable.push(placeholder);
    return ' ';
  });
  if (/\{\{|\}\}/.test(rest)) unreadable.push('unpaired {{ or }}');
  return { ids, unreadable };
}

/** The values that a block shows, each once. */
export function blockValueRefs(block: ShownBlock): readonly string[] {
  const shown = block.kind === 'number' ? [block.value, block.compare?.value ?? []].flat() : [];
  return [...new Set([...shown, ...textsOf(block).flatMap((text) => valuePlaceholders(text).ids)])];
}

export function blockProvenance(block: ShownBlock) {
  if (block.kind === 'chart') return block.chart.provenance;
  return block.kind === 'table' ? block.provenance : undefined;
}
