import type { Protocol } from 'devtools-protocol';
import type { FieldDescription } from '../../../page-scripts/commands/form-commands.ts';

type Node = Protocol.Accessibility.AXNode;

const INTERACTIVE: ReadonlySet<string> = new Set([
  ...['textbox', 'searchbox', 'combobox', 'checkbox', 'radio', 'switch', 'button', 'listbox', 'option', 'menuitem'],
  ...['menuitemcheckbox', 'menuitemradio', 'slider', 'spinbutton', 'MenuListOption', 'PopUpButton', 'ListBoxOption'],
  ...['date', 'time', 'DateTime', 'InputTime', 'Date'],
]);
const CONTAINERS: ReadonlySet<string> = new Set([
  ...['dialog', 'alertdialog', 'alert', 'radiogroup', 'group', 'listbox', 'menu', 'tree'],
  ...['banner', 'navigation', 'contentinfo'],
]);

/** Without a name of their own they are called by what stands beside them. */
const TICKS: ReadonlySet<string> = new Set(['checkbox', 'switch']);

/** Something that can be filled in, chosen or pressed, as assistive technology knows it. */
export interface AccessibleItem {
  /** The browser's number of its element. */
  readonly element: number;
  readonly role: string;
  readonly name: string;
  readonly value: string;
  readonly checked?: string | undefined;
  readonly pressed?: string | undefined;
  readonly disabled?: string | undefined;
  readonly readonly?: string | undefined;
  readonly popup?: string | undefined;
  readonly expanded?: string | undefined;
  /** The nearest first. */
  readonly containers: readonly ItemContainer[];
}

interface ItemContainer {
  readonly role: string;
  readonly element: number;
  readonly name: string;
}

/** One that the page has described. */
export interface DescribedItem extends AccessibleItem {
  readonly page: FieldDescription;
}

/** In place of what a person has typed as a secret. */
export const HIDDEN = '•••';
const DRAWN_CODE = /\d(?:\s*\d){2,}/g;

/** How the page's scripts find an element: the value of its `data-pax`. */
export const markOf = (element: number) => `a${element}`;

export function accessibleItems(nodes: readonly Node[]): readonly AccessibleItem[] {
  const byId = new Map(nodes.map((node) => [node.nodeId, node]));
  const parentOf = ({ parentId }: Node) => (parentId === undefined ? undefined : byId.get(parentId));
  const roleOf = (node: Node) => {
    const parent = parentOf(node);
    const isEditor = propertyOf(node, 'editable') === 'richtext';
    return isEditor && !(parent && propertyOf(parent, 'editable') === 'richtext') ? 'textbox' : textOf(node.role);
  };
  const containersOf = (node: Node) => {
    const containers: ItemContainer[] = [];
    for (let above = parentOf(node); above; above = parentOf(above)) {
      const role = textOf(above.role);
      if (above.ignored || !CONTAINERS.has(role)) continue;
      containers.push({ role, element: above.backendDOMNodeId ?? 0, name: textOf(above.name) });
    }
    return containers;
  };
  return nodes.flatMap((node) => {
    const role = roleOf(node);
    const element = node.backendDOMNodeId;
    if (node.ignored || element === undefined || !(INTERACTIVE.has(role) || CONTAINERS.has(role))) return [];
    return {
      element,
      role,
      name: textOf(node.name),
      value: textOf(node.value),
      checked: propertyOf(node, 'checked'),
      pressed: propertyOf(node, 'pressed'),
      disabled: propertyOf(node, 'disabled'),
      readonly: propertyOf(node, 'readonly'),
      popup: propertyOf(node, 'hasPopup'),
      expanded: propertyOf(node, 'expanded'),
      containers: containersOf(node),
    };
  });
}

/** Without what the page knows nothing of, and without what nobody sees. */
export function describedItems(
  items: readonly AccessibleItem[],
  descriptions: Readonly<Record<string, FieldDescription>>,
): readonly DescribedItem[] {
  return items.flatMap((item) => {
    const page = descriptions[markOf(item.element)];
    if (!page?.visible) return [];
    if (!page.secret) return { ...item, page, name: item.name || (TICKS.has(item.role) ? page.label : '') };
    // Where a label draws what is typed, the name repeats it.
    const name = item.name.replace(DRAWN_CODE, HIDDEN);
    return { ...item, page, name, value: item.value && HIDDEN };
  });
}

const textOf = (value: Protocol.Accessibility.AXValue | undefined) => String(value?.value ?? '').trim();

function propertyOf({ properties = [] }: Node, name: string): string | undefined {
  const property = properties.find((each) => each.name === name);
  return property && String(property.value.value ?? '');
}
