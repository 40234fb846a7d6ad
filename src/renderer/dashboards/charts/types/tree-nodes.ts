import { isSplitByColor } from '../../../../dashboard-spec/charts/chart-columns.ts';
import { isOtherBucket, OTHER_BUCKET } from '../../../../dashboard-spec/charts/chart-labels.ts';
import { codeParent, isHierarchicalCode } from '../../../../dashboard-spec/charts/label-codes.ts';
import type { ShownChart } from '../../../../dashboard-spec/shown/shown-spec.ts';
import type { ChartContext } from '../chart-context.ts';
import { columnAt, restOfShares, semanticOf, toNumber } from '../chart-model.ts';
import { baseOption } from '../pieces/base-option.ts';
import { shareNote, tooltipHtml } from '../pieces/chart-tooltip.ts';
import { exact } from '../pieces/labels.ts';

/** One tile of a whole that is made of parts. */
interface TreeNode {
  readonly name: string;
  /** Without one, a node is as large as its children. */
  value?: number;
  /** Of the chart's data; a click names them. */
  rows: number[];
  children?: TreeNode[];
}

/** Each node carries the rows of everything below it. */
function treeNodes(chart: ShownChart): TreeNode[] {
  const roots = treeRoots(chart);
  for (const root of roots) gatherRows(root);
  const rest = restOfShares(chart, roots.map(nodeValue));
  if (rest === 0) return roots;
  const known = roots.find(({ name }) => isOtherBucket(name));
  if (!known) return [...roots, { name: OTHER_BUCKET, value: rest, rows: [] }];
  return roots.map((root) => (root === known ? { ...root, value: nodeValue(root) + rest } : root));
}

function gatherRows(node: TreeNode): readonly number[] {
  const below = (node.children ?? []).flatMap(gatherRows);
  node.rows = [...node.rows, ...below].sort((one, other) => one - other);
  return node.rows;
}

function treeRoots(chart: ShownChart): TreeNode[] {
  const { enc, data } = chart;
  const [x, value] = [columnAt(chart, enc.x), columnAt(chart, enc.value)] as const;
  const color = isSplitByColor(chart) ? columnAt(chart, enc.color) : -1;
  const roots = new Map<string, TreeNode>();
  const groups = new Map<string, Map<string, TreeNode>>();
  for (const [index, row] of data.rows.entries()) {
    const name = String(row[x] ?? null);
    const size = toNumber(row[value]);
    // What isn't known has no size, and isn't nothing either.
    if (size === null) continue;
    if (color < 0) {
      addLeaf(roots, name.trim(), size, index);
      continue;
    }
    const group = String(row[color] ?? null);
    const leaves = groups.get(group) ?? new Map<string, TreeNode>();
    groups.set(group, leaves);
    addLeaf(leaves, name, size, index);
  }
  if (color >= 0) return [...groups].map(([name, leaves]) => ({ name, rows: [], children: [...leaves.values()] }));
  return isHierarchicalCode([...roots.keys()]) ? underTheirParents(roots) : [...roots.values()];
}

/** Rows of one name are one tile. */
function addLeaf(leaves: Map<string, TreeNode>, name: string, size: number, row: number): void {
  const leaf = leaves.get(name) ?? { name, value: 0, rows: [] };
  leaves.set(name, leaf);
  leaf.value = (leaf.value ?? 0) + size;
  leaf.rows.push(row);
}

/** Codes such as 01.11.12 stand under 01.11, whether or not that has a row of its own. */
function underTheirParents(nodes: ReadonlyMap<string, TreeNode>): TreeNode[] {
  const known = new Map(nodes);
  const roots: TreeNode[] = [];
  const attach = (node: TreeNode) => {
    const code = codeParent(node.name);
    if (code === undefined) return void roots.push(node);
    let parent = known.get(code);
    if (!parent) {
      parent = { name: code, rows: [] };
      known.set(code, parent);
      attach(parent);
    }
    parent.children ??= [];
    parent.children.push(node);
  };
  for (const node of nodes.values()) attach(node);
  return roots;
}

const nodeValue = ({ value, children = [] }: TreeNode): number =>
  value ?? children.reduce((sum, child) => sum + nodeValue(child), 0);

/** Of a tile: one that is smaller than its children together would be covered by them. */
const sizeOf = ({ value = 0, children = [] }: TreeNode): number =>
  Math.max(
    value,
    children.reduce((sum, child) => sum + sizeOf(child), 0),
  );

export interface Tile {
  readonly name: string;
  /** What it is drawn as large as. */
  readonly value: number;
  /** What it says. */
  readonly written: number;
  readonly rows: readonly number[];
  readonly itemStyle: { readonly color: string };
  readonly label: { readonly color: string };
  readonly children?: readonly Tile[];
}

/** What a treemap and a sunburst have in common: their tiles, the largest first, and what the chart begins with. */
export function treeDrawing(
  chart: ShownChart,
  context: ChartContext,
  labelColor: (fill: string, depth: number) => string,
) {
  const { categorical, other, single } = context.palette;
  const roots = treeNodes(chart).toSorted((one, another) => nodeValue(another) - nodeValue(one));
  const total = roots.reduce((sum, root) => sum + sizeOf(root), 0);
  const tileOf = (node: TreeNode, color: string, depth: number): Tile => {
    const children = node.children?.map((child) => tileOf(child, color, depth + 1));
    return {
      ...{ name: node.name, written: nodeValue(node), rows: node.rows },
      // Where all is zero, all are equal.
      value: total === 0 ? (children ?? [{ value: 1 }]).reduce((sum, { value }) => sum + value, 0) : sizeOf(node),
      // Left to itself, the charting library gives tiles below the first level colours of its own.
      itemStyle: { color },
      label: { color: labelColor(color, depth) },
      ...(children && { children }),
    };
  };
  const tiles = roots.map((root, place) =>
    tileOf(root, isOtherBucket(root.name) ? other : (categorical[place % categorical.length] ?? single), 0),
  );

  const base = baseOption(context);
  const semantic = semanticOf(chart, chart.enc.value);
  const tooltip = {
    ...base.tooltip,
    trigger: 'item',
    formatter({ data: { name, written } }: { data: Partial<Tile> }) {
      if (name === undefined || written === undefined) return '';
      const note = shareNote(written, total, 'от итога');
      return tooltipHtml(context, name, [{ value: exact(written, semantic), note }]);
    },
  };
  return { tiles, base: { ...base, tooltip } };
}
