/*
 * Renders the list of refused attempts that came before a dashboard, or nothing when the context
 * holds none.
 */
import { useContext } from 'react';
import type { ArtifactAttempt } from '../../../dashboard-spec/artifact-receipt.ts';
import { BuildAttemptsContext } from '../view-services.ts';
import { personReason } from './person-reasons.ts';

const ORDINALS = ['первой', 'второй', 'третьей', 'четвёртой', 'пятой'];

/** What was refused before the dashboard could be built. */
export function BuildAttempts() {
  const attempts = useContext(BuildAttemptsContext);
  if (attempts.length === 0) return null;
  // The build that worked comes one after the refusals: one refusal gives index 1, 'второй'. Five
  // run past the words and give '6-й'.
  const built = ORDINALS[attempts.length] ?? `${attempts.length + 1}-й`;
  return (
    <section aria-label="Попытки построения" className="attempts">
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
 * Duplicates are removed after the translation, since different raw reasons can read the same to a
 * person. An empty list falls back to the fixed text.
 */
const attemptText = ({ reasons }: ArtifactAttempt) =>
  [...new Set(reasons.map(personReason))].join('; ') || 'модель не прислала дашборд';
