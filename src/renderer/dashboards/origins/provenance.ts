/*
 * Works out, for one block of a shown dashboard, how far its numbers can be trusted and which
 * dataset and sources stand behind them, then words this for tooltips. The functions keep no
 * state: each takes the whole spec and follows ids from the block to values, metrics, datasets and
 * sources. Ids that lead nowhere are dropped or replaced by a default, so a broken reference
 * doesn't throw.
 */
import { blockProvenance, blockValueRefs } from '../../../dashboard-spec/shown/shown-references.ts';
import type { ShownBlock, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { DEFAULT_GRADE, type Grade } from '../../../dashboard-spec/vocabulary.ts';
import type { NumberOrigin } from '../view-services.ts';
import { GRADE_INFO } from './grades.tsx';

export type ShownDataset = ShownSpec['datasets'][number];

/** The one that is to be trusted least. */
const worstGrade = (grades: readonly Grade[]): Grade | undefined =>
  grades.reduce<Grade | undefined>(
    (worst, grade) => (worst === undefined || GRADE_INFO[grade].rank > GRADE_INFO[worst].rank ? grade : worst),
    undefined,
  );

/** How far the numbers of a block can be trusted; nothing for a block without any. */
export function blockGrade({ values, datasets, metrics }: ShownSpec, block: ShownBlock): Grade | undefined {
  const provenance = blockProvenance(block);
  // A missing value, or one without a grade, turns into an empty array, which flatMap removes.
  const shown = blockValueRefs(block).flatMap((id) => values[id]?.grade ?? []);
  // Without a dataset behind the block only its shown values count; when there are none, the
  // result is undefined.
  if (!provenance) return worstGrade(shown);
  // An unknown dataset gets the default grade, so a block with provenance ends up with some grade
  // even if it shows no values.
  const dataset = datasets.find(({ id }) => id === provenance.dataset)?.grade ?? DEFAULT_GRADE;
  const used = metrics.filter(({ id }) => provenance.metrics.includes(id)).map(({ grade }) => grade);
  // One weak part decides for the whole block: a file_exact value (0), a file_extracted dataset
  // (1) and a model_interpretation metric (4) give model_interpretation.
  return worstGrade([...shown, dataset, ...used]);
}

export const blockDataset = ({ datasets }: ShownSpec, block: ShownBlock): ShownDataset | undefined =>
  datasets.find(({ id }) => id === blockProvenance(block)?.dataset);

/** In the order of the dataset's own list. */
export const datasetSources = ({ sources }: ShownSpec, dataset: ShownDataset) =>
  dataset.sources.flatMap((id) => sources.find((source) => source.id === id) ?? []);

/** For tooltips: the block's sources and its dataset. */
export function provenanceLine(spec: ShownSpec, block: ShownBlock): string {
  const dataset = blockDataset(spec, block);
  if (!dataset) return '';
  const [first, ...others] = datasetSources(spec, dataset);
  // Three sources of which the first is «Продажи» read "Продажи и ещё 2"; with no sources this is
  // undefined and the filter below leaves the dataset title alone.
  const source = first && (others.length > 0 ? `${first.title} и ещё ${others.length}` : first.title);
  return [source, dataset.title].filter(Boolean).join(' · ');
}

const ORIGIN_WORDS = {
  file: () => 'файл, точно — посчитано кодом по строкам файла',
  // Every entry is called with the dataset title, but this is the one that uses it: «Продажи»
  // gives "посчитано кодом из набора «Продажи»". Without a title that part is left out.
  code: (dataset = '') => `посчитано кодом${dataset && ` из набора «${dataset}»`}`,
  model: () => `${GRADE_INFO.model_interpretation.label} — данные заданы кодом модели, без файла`,
  web: () => 'из интернета — таблицу перенесла модель, источники у набора',
  conversation: () => 'со слов в чате — таблицу перенесла модель',
  passport: () => 'итоги из описания файла, строк файла нет',
};

/** For tooltips: how the block's numbers were obtained. */
export function originLine(spec: ShownSpec, block: ShownBlock, origin: NumberOrigin | null): string {
  const words = origin && originWords(spec, block, origin);
  return words ? `Откуда цифра: ${words}` : '';
}

function originWords(spec: ShownSpec, block: ShownBlock, origin: NumberOrigin): string | undefined {
  if (origin.kind === 'grades') {
    const grade = blockGrade(spec, block);
    // Exact file numbers and blocks without a grade get no words, so originLine returns no line
    // for them.
    return grade === undefined || grade === 'file_exact' ? undefined : GRADE_INFO[grade].label;
  }
  const kind = origin.origins[blockProvenance(block)?.dataset ?? ''];
  // A dataset that has no recorded origin yields nothing instead of a guess.
  return kind && ORIGIN_WORDS[kind](blockDataset(spec, block)?.title);
}
