import type { PageField } from '../../../page-scripts/commands/reading-commands.ts';
import type { PageLink } from '../../browser/agent/page-link.ts';
import {
  type AccessibleItem,
  accessibleItems,
  type DescribedItem,
  describedItems,
  markOf,
} from './accessible-items.ts';
import { type FormField, fieldSpec, formFields, itemsOf } from './form-fields.ts';
import { eachMarked } from './marked-nodes.ts';

const MAX_CANDIDATES = 300;

export interface NumberedField {
  /** Its number for the model. */
  readonly id: string;
  readonly field: FormField;
}

/**
 * The fields of a page: the scripts there find what may be one, the browser knows what it is to people who can't see it.
 * The whole accessibility tree of a large page would take seconds.
 */
export async function readFields(link: PageLink): Promise<readonly NumberedField[]> {
  const { cands } = await link.bridge('fieldCands', {});
  if (cands === 0) return [];
  await link.command('Accessibility.enable');
  const found = await itemsAt(link, '[data-pfc]');
  if (found.length === 0) throw new Error('The fields went while they were read');
  const fields = formFields(await describe(link, found));
  const keys = fields.map((field) => itemsOf(field).map(({ element }) => markOf(element)));
  const numbers = await link.bridge('fieldIds', { keys });
  return fields.flatMap((field, index) => {
    const id = numbers[index];
    return id ? { id, field } : [];
  });
}

/** What is there now of the elements that a selector finds. */
export async function readItems(link: PageLink, selector: string): Promise<readonly DescribedItem[]> {
  await link.command('Accessibility.enable');
  return describe(link, await itemsAt(link, selector));
}

const itemsAt = (link: PageLink, selector: string) =>
  eachMarked(link, { selector, most: MAX_CANDIDATES }, (nodeId) => itemAt(link, nodeId));

async function describe(link: PageLink, found: readonly (AccessibleItem | null)[]) {
  const items = found.flatMap((item) => item ?? []);
  const ids = items.map(({ element }) => markOf(element));
  return describedItems(items, await link.bridge('paxinfo', { ids }));
}

export const specsOf = (fields: readonly NumberedField[]): readonly PageField[] =>
  fields.map(({ id, field }) => fieldSpec(field, id));

/** Marks the element, so that the page's scripts know which one is meant. */
async function itemAt(link: PageLink, nodeId: number) {
  const { nodes } = await link.command('Accessibility.getPartialAXTree', { nodeId, fetchRelatives: true });
  const element = nodes[0]?.backendDOMNodeId;
  const item = accessibleItems(nodes).find((each) => each.element === element);
  if (!item) return null;
  await link.command('DOM.setAttributeValue', { nodeId, name: 'data-pax', value: markOf(item.element) });
  return item;
}
