import { labelOn } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, semanticOf } from '../chart-model.ts';
import { LEAST_BORDERED } from '../pieces/base-option.ts';
import { FONT_SIZE, LABEL_LINE_HEIGHT, labelText, textWidth, withoutRichSyntax } from '../pieces/labels.ts';
import { type Tile, treeDrawing } from './tree-nodes.ts';

const TREEMAP_HEIGHT = 320;
/** In pixels, of both sides of a tile. */
const LABEL_MARGIN = 12;
const LEAST_FONT_SIZE = 9;
/** In pixels, of a side. */
const WIDE_BORDERED = 16;
const WIDE_BORDER = 2;
const LEAST_LABELLED = 20;
const LEAST_NAMED = 60;
/** A layout can't leave a label out. */
const OUT_OF_SIGHT = { x: -1000 };

/** The parts of a whole as nested rectangles. */
export function buildTreemap({ chart }: ChartModel, context: ChartContext): ChartDrawing {
  const { theme } = context;
  const { tiles, base } = treeDrawing(chart, context, labelOn);
  const isNested = tiles.some(({ children }) => children);
  const total = tiles.reduce((sum, { value }) => sum + value, 0);
  const beyond = isNested ? 0 : WIDE_BORDER;
  /** Borders and labels are for tiles that have room for them. */
  const fitted = (tile: Tile): object => {
    const side = Math.sqrt((tile.value / total) * context.width * TREEMAP_HEIGHT);
    const border = isNested || side < WIDE_BORDERED ? 0.5 : WIDE_BORDER;
    return {
      ...tile,
      itemStyle: { ...tile.itemStyle, borderWidth: tile.children || side < LEAST_BORDERED ? 0 : border },
      label: { ...tile.label, show: chart.labels !== 'none' && side > LEAST_LABELLED },
      ...(tile.children && { upperLabel: { show: side > LEAST_NAMED }, children: tile.children.map(fitted) }),
    };
  };
  const semantic = semanticOf(chart, chart.enc.value);
  return {
    option: {
      ...base,
      series: [
        {
          type: 'treemap',
          data: tiles.map(fitted),
          // Left out, the smallest would make all others larger than they are.
          visibleMin: 0,
          // The borders of the outermost tiles lie beyond the edge.
          ...{ width: context.width + 2 * beyond, height: TREEMAP_HEIGHT + 2 * beyond, top: -beyond, left: -beyond },
          ...{ roam: false, nodeClick: false, breadcrumb: { show: false }, sort: 'desc' },
          itemStyle: { borderColor: theme.surface },
          levels: [{ itemStyle: { gapWidth: isNested ? 4 : 0 }, upperLabel: { show: false } }],
          // A number that is cut off reads as another one.
          labelLayout({ text, rect }: { text: string; rect: { width: number; height: number } }) {
            const room = (rect.width - LABEL_MARGIN) / textWidth(text.slice(text.lastIndexOf('\n') + 1));
            const fontSize = FONT_SIZE * Math.min(1, room);
            return fontSize < LEAST_FONT_SIZE || rect.height < LABEL_LINE_HEIGHT ? OUT_OF_SIGHT : { fontSize };
          },
          // Tiles of one colour say what they have in common.
          upperLabel: {
            ...{ show: true, height: 18, color: theme.text, fontSize: FONT_SIZE, overflow: 'truncate' },
            formatter: ({ name }: { name: string }) => withoutRichSyntax(name),
          },
          label: {
            ...{
              fontSize: FONT_SIZE,
              lineHeight: LABEL_LINE_HEIGHT,
              overflow: 'truncate',
            },
            formatter: ({ data: { name, written } }: { data: Tile }) =>
              `${withoutRichSyntax(name)}\n${labelText(written, semantic)}`,
          },
        },
      ],
    },
    height: TREEMAP_HEIGHT,
  };
}
