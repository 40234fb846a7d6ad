import type { TabSpirit } from '../../browser/agent/tab-spirit.ts';
import type { PageField } from '../../page-commands/reading-commands.ts';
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
export async function readFields(spirit: TabSpirit): Promise<readonly NumberedField[]> {
  const { cands } = await spirit.bridge('fieldCands', {});
  if (cands === 0) return [];
  await spirit.command('Accessibility.enable');
  const found = await itemsAt(spirit, '[data-pfc]');
  if (found.length === 0) throw new Error('The fields went while they were read');
  const fields = formFields(await describe(spirit, found));
  const keys = fields.map((field) => itemsOf(field).map(({ element }) => markOf(element)));
  const numbers = await spirit.bridge('fieldIds', { keys });
  return fields.flatMap((field, index) => {
    const id = numbers[index];
    return id ? { id, field } : [];
  });
}

/** What is there now of the elements that a selector finds. */
export async function readItems(spirit: TabSpirit, selector: string): Promise<readonly DescribedItem[]> {
  await spirit.command('Accessibility.enable');
  return describe(spirit, await itemsAt(spirit, selector));
}

const itemsAt = (spirit: TabSpirit, selector: string) =>
  eachMarked(spirit, { selector, most: MAX_CANDIDATES }, (nodeId) => itemAt(spirit, nodeId));

async function describe(spirit: TabSpirit, found: readonly (AccessibleItem | null)[]) {
  const items = found.flatMap((item) => item ?? []);
  const ids = items.map(({ element }) => markOf(element));
  return describedItems(items, await spirit.bridge('paxinfo', { ids }));
}

export const specsOf = (fields: readonly NumberedField[]): readonly PageField[] =>
  fields.map(({ id, field }) => fieldSpec(field, id));

/** Marks the element, so that the page's scripts know which one is meant. */
async function itemAt(spirit: TabSpirit, nodeId: number) {
  const { nodes } = await spirit.command('Accessibility.getPartialAXTree', { nodeId, fetchRelatives: true });
  const element = nodes[0]?.backendDOMNodeId;
  const item = accessibleItems(nodes).find((each) => each.element === element);
  if (!item) return null;
  await spirit.command('DOM.setAttributeValue', { nodeId, name: 'data-pax', value: markOf(item.element) });
  return item;
}
