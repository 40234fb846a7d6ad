import type { ArtifactAttention } from '../../../contract/artifacts.ts';
import { blockProvenance, blockValueRefs } from '../../../dashboard-spec/shown/shown-references.ts';
import type { ShownBlock, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { MARKDOWN_MIME, markdownDataUrl } from '../../../shared/markdown-data-url.ts';
import { BLOCK_CHIP_MIME } from '../../composer/attachments/attachment-chip.tsx';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { isDate, semanticOf } from '../charts/chart-model.ts';
import { type ChartPoint, rowsAt, stepColumn } from '../charts/picked-points.ts';
import { formatValue } from '../formatting/format-value.ts';
import { blockTitle, clipTitle } from '../view/plain-text.ts';

/** A version that the model can be pointed at. */
interface PointedVersion {
  readonly artifactId: string;
  readonly version: number;
}

/** What points the model at something of a dashboard, for the message that is being written. */
function chipOf(id: string, name: string, markdown: string): Attachment {
  return {
    id,
    type: 'document',
    name,
    contentType: BLOCK_CHIP_MIME,
    status: { type: 'complete' },
    content: [{ type: 'file', data: markdownDataUrl(markdown), mimeType: MARKDOWN_MIME, filename: name }],
  };
}

/** No text can end the code or the name that it stands in. */
const withoutBackticks = (text: string) => text.replaceAll('`', "'");

export function dashboardChip({ artifactId, version }: PointedVersion, title: string): Attachment {
  const lines = [
    `The person points at the whole dashboard «${withoutBackticks(title)}» (artifactId "${artifactId}", version ${version}).`,
    `To change it, call show_artifact with artifactId "${artifactId}".`,
  ];
  return chipOf(`dashboard:${artifactId}:${version}`, `Дашборд «${clipTitle(title)}»`, lines.join('\n'));
}

interface NeedyDashboard extends PointedVersion {
  readonly title: string;
  readonly attention: Pick<ArtifactAttention, 'fileName' | 'atMs' | 'problems'>;
}

/** Hands the model a dashboard whose file was replaced, to repair it. */
export function attentionChip({ artifactId, title, version, attention }: NeedyDashboard): Attachment {
  const { fileName, atMs, problems } = attention;
  const lines = [
    `The dashboard «${withoutBackticks(title)}» (artifactId "${artifactId}", version ${version}) needs attention: its file «${withoutBackticks(fileName)}» was replaced with a new version, and the server could not bring every part of the dashboard over to it.`,
    'Problems:',
    ...problems.map(problemLine),
    `Look at the new data, repair what broke (a recipe step of a dataset, a slice, a finding that no longer holds), then call show_artifact with artifactId "${artifactId}" and the whole new spec. Numbers and comparisons in text only through substitutions and conditions.`,
  ];
  return chipOf(`attention:${artifactId}:${atMs}`, `Проблемы дашборда «${clipTitle(title)}»`, lines.join('\n'));
}

function problemLine({ text, code, detail, ...place }: ArtifactAttention['problems'][number]): string {
  const places = (['block', 'slice', 'dataset'] as const).flatMap((key) =>
    place[key] ? `${key} "${place[key]}"` : [],
  );
  const more = detail ? `\n  ${detail.replace(/\s+/g, ' ').trim()}` : '';
  return `- ${text} (${[code, places.join(', ')].filter(Boolean).join('; ')})${more}`;
}

/** Points the model at one block, or at one point of its chart. Null for a block that the dashboard doesn't have. */
export function blockChip(
  picture: PointedVersion,
  spec: ShownSpec,
  blockId: string,
  point?: ChartPoint,
): Attachment | null {
  const block = spec.blocks.find(({ id }) => id === blockId);
  if (!block) return null;
  const id = `block:${picture.artifactId}:${picture.version}:${blockId}${point ? pointKey(point) : ''}`;
  const title = blockTitle(spec, block);
  const name = point ? pointName(block, point, title) : `Блок «${title}»`;
  return chipOf(id, name, modelText(picture, spec, block, point));
}

const pointKey = ({ series, category, value, filter }: ChartPoint) =>
  // What is absent is written as null.
  `#${JSON.stringify([series, category, value, filter])}`;

function pointName(block: ShownBlock, { category, series }: ChartPoint, title: string): string {
  const step = block.kind === 'chart' ? semanticOf(block.chart, stepColumn(block.chart)) : null;
  const name = category && step && isDate(step) ? formatValue(category, step) : category;
  const label = clipTitle([name, series].filter(Boolean).join(' · '));
  return label ? `Точка «${label}» на «${title}»` : `Точка на «${title}»`;
}

function modelText({ artifactId, version }: PointedVersion, spec: ShownSpec, block: ShownBlock, point?: ChartPoint) {
  const provenance = blockProvenance(block);
  const values = blockValueRefs(block).flatMap((id) => {
    const value = Object.hasOwn(spec.values, id) && spec.values[id];
    return value ? [[id, value] as const] : [];
  });
  const { sent, rows } = withFewRows(block, point);
  const named = new Set([...(provenance?.metrics ?? []), ...values.map(([, { metric }]) => metric)]);
  const shown = {
    ...{ artifactId, version, blockId: block.id, block: sent },
    ...(rows > MOST_ROWS && { rowsInAll: rows }),
    dataset: spec.datasets.find(({ id }) => id === provenance?.dataset) ?? null,
    metrics: spec.metrics.filter(({ id }) => named.has(id)),
    ...(values.length > 0 && { values: Object.fromEntries(values) }),
    ...(point && { point }),
  };
  return [
    `The person points at ${point ? 'one point of one block' : 'one block'} of the dashboard «${withoutBackticks(spec.title)}» (artifactId "${artifactId}", version ${version}).`,
    `To change it, call show_artifact with the full version 2 spec and the same artifactId "${artifactId}": change only block "${block.id}" and keep every other block as it is.`,
    '```json',
    JSON.stringify(shown, null, 2).replaceAll('`', '\\u0060'),
    '```',
  ].join('\n');
}

/** Of a longer table, the model is sent its beginning: it stays in the chat with every later message. */
const MOST_ROWS = 50;

/** A block with its first rows and those at the point, and how many it has in all. */
function withFewRows(block: ShownBlock, point?: ChartPoint): { readonly sent: ShownBlock; readonly rows: number } {
  if (block.kind === 'table') {
    return { sent: { ...block, rows: block.rows.slice(0, MOST_ROWS) }, rows: block.rows.length };
  }
  if (block.kind !== 'chart') return { sent: block, rows: 0 };
  const { chart } = block;
  const { rows } = chart.data;
  const later = point ? rowsAt(chart, point).filter((row) => row >= MOST_ROWS) : [];
  const few = [...rows.slice(0, MOST_ROWS), ...later.slice(0, MOST_ROWS).flatMap((row) => [rows[row] ?? []])];
  return { sent: { ...block, chart: { ...chart, data: { ...chart.data, rows: few } } }, rows: rows.length };
}
