import { labelOn } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, semanticOf } from '../chart-model.ts';
import { FONT_SIZE, LABEL_LINE_HEIGHT, labelText, textWidth, withoutRichSyntax } from '../pieces/labels.ts';
import { type Tile, treeDrawing } from './tree-nodes.ts';

const TREEMAP_HEIGHT = 320;
/** In pixels, of both sides of a tile. */
const LABEL_MARGIN = 12;
const LEAST_FONT_SIZE = 9;
/** A layout can't leave a label out. */
const OUT_OF_SIGHT = { x: -1000 };

/** The parts of a whole as nested rectangles. */
export function buildTreemap({ chart }: ChartModel, context: ChartContext): ChartDrawing {
  const { theme } = context;
  const { tiles, base } = treeDrawing(chart, context, labelOn);
  const semantic = semanticOf(chart, chart.enc.value);
  return {
    option: {
      ...base,
      series: [
        {
          type: 'treemap',
          data: tiles,
          ...{ width: '100%', height: '100%', top: 0, left: 0 },
          ...{ roam: false, nodeClick: false, breadcrumb: { show: false }, sort: 'desc' },
          itemStyle: { borderColor: theme.surface, borderWidth: 0, gapWidth: 1 },
          levels: [{ itemStyle: { gapWidth: 4 }, upperLabel: { show: false } }],
          // A number that is cut off reads as another one.
          labelLayout({ text, rect }: { text: string; rect: { width: number } }) {
            const needed = textWidth(text.slice(text.lastIndexOf('\n') + 1)) + LABEL_MARGIN;
            const fontSize = Math.min(FONT_SIZE, (FONT_SIZE * rect.width) / needed);
            return fontSize < LEAST_FONT_SIZE ? OUT_OF_SIGHT : { fontSize };
          },
          // Tiles of one colour say what they have in common.
          upperLabel: {
            ...{ show: true, height: 18, color: theme.text, fontSize: FONT_SIZE, overflow: 'truncate' },
            formatter: ({ name }: { name: string }) => withoutRichSyntax(name),
          },
          label: {
            ...{
              show: chart.labels !== 'none',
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
