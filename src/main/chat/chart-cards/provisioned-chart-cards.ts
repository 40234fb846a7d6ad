import { existsSync } from 'node:fs';
import { join } from 'node:path';

const CARDS = join('dashboard', 'references', 'catalog', 'charts');

/** Finds the card of a chart type in the engine's folder of skills; null for a type that has none. */
export function provisionedChartCards(
  skillsFolder: string,
  chartTypes: readonly string[],
): (type: string) => string | null {
  return (type) => {
    const card = join(skillsFolder, CARDS, `${type}.md`);
    return chartTypes.includes(type) && existsSync(card) ? card : null;
  };
}
