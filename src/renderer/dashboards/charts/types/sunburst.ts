import { labelOn, mix } from '../chart-colors.ts';
import type { ChartContext, ChartDrawing } from '../chart-context.ts';
import { type ChartModel, semanticOf } from '../chart-model.ts';
import { LEAST_BORDERED } from '../pieces/base-option.ts';
import { labelText, withoutRichSyntax } from '../pieces/labels.ts';
import { type Tile, treeDrawing } from './tree-nodes.ts';

const SUNBURST_HEIGHT = 380;
/** Of the room that there is. */
const HOLE = 0.1;
const EDGE = 0.94;
/** In pixels. */
const LEAST_LEVEL_ARC = 60;
/** From the innermost ring outwards; the page shines through. */
const RING_OPACITY = [1, 0.8, 0.65, 0.5] as const;

/** The parts of a whole as nested rings. */
export function buildSunburst({ chart }: ChartModel, context: ChartContext): ChartDrawing {
  const { theme, print, width } = context;
  const surface = /^#[\da-f]{6}$/i.test(theme.surface) ? theme.surface : '#ffffff';
  const { tiles, base } = treeDrawing(chart, context, (fill, depth) =>
    labelOn(mix(surface, fill, RING_OPACITY[depth] ?? 0.5)),
  );
  const radius = Math.min(width, SUNBURST_HEIGHT) / 2;
  const ringWidth = (radius * (EDGE - HOLE)) / Math.max(1, ...tiles.map(depthOf));
  const total = tiles.reduce((sum, { value }) => sum + value, 0);
  /** On paper, labels lie level with their values, where their part of the ring is long enough. */
  const turned = (tile: Tile, depth: number): object => {
    const middle = radius * HOLE + ringWidth * (depth + 0.5);
    const arc = (tile.value / total) * 2 * Math.PI * middle;
    const isLevel = print && arc > LEAST_LEVEL_ARC;
    return {
      ...tile,
      itemStyle: { ...tile.itemStyle, ...(arc < LEAST_BORDERED && { borderWidth: 0 }) },
      label: { ...tile.label, rotate: isLevel ? 0 : 'radial' },
      ...(tile.children && { children: tile.children.map((child) => turned(child, depth + 1)) }),
    };
  };
  const semantic = semanticOf(chart, chart.enc.value);
  return {
    option: {
      ...base,
      series: [
        {
          ...{
            type: 'sunburst',
            data: tiles.map((tile) => turned(tile, 0)),
            radius: [radius * HOLE, radius * EDGE],
            center: ['50%', '50%'],
          },
          ...{ nodeClick: false, sort: 'desc', emphasis: { focus: 'ancestor' } },
          itemStyle: { borderColor: theme.surface, borderWidth: 1 },
          levels: [
            {},
            ...RING_OPACITY.map((opacity, depth) => ({ itemStyle: depth === 0 ? { borderWidth: 2 } : { opacity } })),
          ],
          labelLayout: { hideOverlap: true },
          label: {
            ...{ show: chart.labels !== 'none', minAngle: 9 },
            ...{ fontSize: 10, lineHeight: 13, width: ringWidth - 6, overflow: 'truncate' },
            formatter({ data }: { data: Tile & { readonly label: { readonly rotate: unknown } } }) {
              const name = withoutRichSyntax(data.name);
              return data.label.rotate === 0 ? `${name}\n${labelText(data.written, semantic)}` : name;
            },
          },
        },
      ],
    },
    height: SUNBURST_HEIGHT,
  };
}

const depthOf = ({ children = [] }: Tile): number => 1 + Math.max(0, ...children.map(depthOf));
