/*
 * Draws the line that tells which dataset a block rests on and how its numbers are graded. Both
 * are looked up from the block, and each part is left out when there is nothing to tell.
 */
import { useContext } from 'react';
import type { ShownBlock, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { Popover, PopoverContent, PopoverTrigger } from '../../kit/popover.tsx';
import { DatasetCard } from '../origins/dataset-card.tsx';
import { GradeBadge } from '../origins/grades.tsx';
import { blockDataset, blockGrade, datasetSources } from '../origins/provenance.ts';
import { ControlsContext } from '../view-services.ts';

interface SourceLineProps {
  readonly spec: ShownSpec;
  readonly block: ShownBlock;
}

const PASSPORT_NO_ROWS = 'Итоги из описания файла, строк за точками нет';

/** Where the numbers of a chart or table come from. */
export function SourceLine({ spec, block }: SourceLineProps) {
  const controls = useContext(ControlsContext);
  const dataset = blockDataset(spec, block);
  const grade = blockGrade(spec, block);
  // Made once for both branches below; without a grade it draws nothing.
  const badge = grade && <GradeBadge grade={grade} />;
  // The badge opens the dataset's card only with controls, an external grade and a dataset with at
  // least one source. An external grade with an empty source list keeps the bare badge, since
  // there would be no source to open.
  return (
    <div className="blk-src">
      {dataset?.title && <span>Источник: {dataset.title}</span>}
      {dataset?.origin === 'passport' && <span>{PASSPORT_NO_ROWS}</span>}
      {controls && grade === 'external' && dataset && datasetSources(spec, dataset).length > 0 ? (
        <Popover>
          <PopoverTrigger className="src-pop" title="Источники — нажмите, чтобы открыть">
            {badge}
          </PopoverTrigger>
          <PopoverContent align="start" className="artifact-pop" aria-label="Источники">
            <DatasetCard spec={spec} dataset={dataset} />
          </PopoverContent>
        </Popover>
      ) : (
        badge
      )}
    </div>
  );
}
