/*
 * Shows how a block's numbers were made: first the refused attempts at building the dashboard,
 * taken from context, then the steps and code read from the records service. The two parts don't
 * depend on each other, so the attempts still appear when the steps can't be read. In a successful
 * answer the kind of a step decides its text, and the code follows in a collapsed section.
 */
import './data.css';
import { useContext, useMemo } from 'react';
import type { ArtifactRecipeStep, ArtifactRecipeView } from '../../../contract/artifacts.ts';
import type { ArtifactAttempt } from '../../../dashboard-spec/artifact-receipt.ts';
import { shownName } from '../../../shared/hidden-characters.ts';
import { writeStoredDays } from '../formatting/dates.ts';
import { countRows } from '../formatting/units.ts';
import { BuildAttemptsContext, RecordsServiceContext } from '../view-services.ts';
import { type Failure, FailureNote } from './failure-note.tsx';
import { personReason } from './person-reasons.ts';
import { useReading } from './use-reading.ts';

/** How the numbers of a block were made. */
export function RecipeTab({ blockId }: { readonly blockId: string }) {
  return (
    <div className="recipe">
      <BuildAttempts />
      <RecipeSteps blockId={blockId} />
    </div>
  );
}

/**
 * Indexed by the number of refused attempts, so the successful one comes out one higher: two
 * refusals give ORDINALS[2], «третьей». Five refusals run past the end and give «6-й».
 */
const ORDINALS = ['первой', 'второй', 'третьей', 'четвёртой', 'пятой'];

/** What was refused before the dashboard could be built. */
function BuildAttempts() {
  const attempts = useContext(BuildAttemptsContext);
  if (attempts.length === 0) return null;
  const built = ORDINALS[attempts.length] ?? `${attempts.length + 1}-й`;
  return (
    <section aria-label="Попытки построения">
      <p>Дашборд собран с {built} попытки. Что не получилось до этого:</p>
      <ol>
        {attempts.map((attempt, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they never change their places
          <li key={index}>
            Попытка {index + 1}: {attemptText(attempt)}
          </li>
        ))}
      </ol>
    </section>
  );
}

/**
 * Repeated reasons are merged but, unlike in personReasons, the list isn't cut to two. An attempt
 * without reasons joins to an empty string, which is why the fallback uses || and not ??.
 */
const attemptText = ({ reasons }: ArtifactAttempt) =>
  [...new Set(reasons.map(personReason))].join('; ') || 'модель не прислала дашборд';

const OFFLINE: Failure = { text: 'Нет связи с сервером. Шаги загрузятся, когда связь вернётся.', repeats: true };
const FAILURES: ReadonlyMap<string, Failure> = new Map([
  ['not_found', { text: 'Этого дашборда нет на сервере под вашим аккаунтом.', repeats: false }],
  ['unavailable', { text: 'Для этого блока шагов нет.', repeats: false }],
]);

function RecipeSteps({ blockId }: { readonly blockId: string }) {
  const service = useContext(RecordsServiceContext);
  // Null when there is nobody to ask: no service, or an offline one. The hooks stay above the
  // early returns because React needs them in the same order on each render.
  const read = useMemo(() => (service && !service.offline ? () => service.recipe(blockId) : null), [service, blockId]);
  const { answer, readAgain } = useReading(read);
  if (!service) {
    return <p className="data-note">Как посчитано — видно только у дашбордов, посчитанных по данным на сервере.</p>;
  }
  // No onRepeat is passed, so no button appears although OFFLINE has repeats set.
  if (service.offline) return <FailureNote {...OFFLINE} />;
  // Both cases with a null read have returned by now, so a missing answer means that the steps are
  // still being read.
  if (!answer) return <p className="data-note late">Загружаем шаги…</p>;
  // A reason outside FAILURES is told as a lost connection and can be retried. Those in the map
  // have repeats false, so they get no button even with readAgain passed.
  if (!answer.ok) return <FailureNote {...(FAILURES.get(answer.reason) ?? OFFLINE)} onRepeat={readAgain} />;
  const { steps, code } = answer.value;
  return (
    <>
      <ol className="steps">
        {steps.map((step, index) => {
          const author = authorOf(step);
          return (
            <li
              // biome-ignore lint/suspicious/noArrayIndexKey: they never change their places
              key={index}
              data-kind={step.kind}
              data-by={author}
              title={author === 'model' ? 'Подпись к шагу написала модель' : undefined}
            >
              <StepText step={step} />
            </li>
          );
        })}
      </ol>
      <Code code={code} />
    </>
  );
}

/**
 * A step names its author directly, a dataset only through its note. For the rest the result is
 * undefined, and React then leaves out data-by and the title.
 */
function authorOf(step: ArtifactRecipeStep) {
  if (step.kind === 'step') return step.by;
  return step.kind === 'dataset' ? step.note?.by : undefined;
}

function StepText({ step }: { readonly step: ArtifactRecipeStep }) {
  switch (step.kind) {
    case 'file':
      return fileText(step);
    case 'step':
      return step.text;
    case 'dataset':
      // Zero rows are still written out; only null hides the count.
      return (
        <>
          Набор «{step.name}»{step.rows !== null && ` — ${countRows(step.rows)}`}
          {step.note && <p>{step.note.text}</p>}
        </>
      );
    case 'slice':
      return (
        <>
          Для этого графика из набора взято:
          <ul>
            {step.lines.map((line) => (
              <li key={line}>{writeStoredDays(line)}</li>
            ))}
          </ul>
        </>
      );
  }
}

function fileText({ name, versionAtMs, deleted }: Extract<ArtifactRecipeStep, { kind: 'file' }>): string {
  // Without a name the version date is left out as well. With one, a.csv with a version from 5
  // March of the current year reads «a.csv» (версия от 05.03), and a deleted file gets its ending
  // after that.
  if (name === null) return deleted ? 'Исходный файл удалён' : 'Исходный файл';
  const version = versionAtMs === null ? '' : ` (версия от ${dayOf(new Date(versionAtMs))})`;
  return `Файл «${shownName(name)}»${version}${deleted ? ' — файл удалён' : ''}`;
}

/** Without its year where that is the current one. */
const dayOf = (date: Date) =>
  date.toLocaleDateString('ru', {
    day: '2-digit',
    month: '2-digit',
    ...(date.getFullYear() !== new Date().getFullYear() && { year: 'numeric' }),
  });

function Code({ code: { cells, mappers, sql } }: Pick<ArtifactRecipeView, 'code'>) {
  // Cells come first, then mappers, then the query. An untitled cell is numbered by its place
  // among all cells, so the third is «Шаг 3» even if the first two have titles.
  const blocks = [
    ...cells.map(({ title, code }, index) => ({ caption: title ?? `Шаг ${index + 1}`, code })),
    ...mappers.map(({ name, code }) => ({ caption: `Преобразование «${name}»`, code })),
    ...(sql === null ? [] : [{ caption: 'Запрос для графика', code: sql }]),
  ];
  if (blocks.length === 0) return null;
  return (
    <details>
      <summary>Показать код</summary>
      {blocks.map(({ caption, code }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never change their places
        <figure key={index}>
          <figcaption>{caption}</figcaption>
          <pre>{code}</pre>
        </figure>
      ))}
    </details>
  );
}
