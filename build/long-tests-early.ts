import { readFileSync } from 'node:fs';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** As many as are begun while there is plenty to do beside them. */
const FIRST_FILES = 100;
/** A test with a time limit of its own, longer than that of the others. */
const OWN_LIMIT = /^\}, [\d_]+\);$/m;

/** Large files come first. A small one that takes long would run alone at the end, while all other processors wait. */
export class LongTestsEarly extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const others = sorted.splice(FIRST_FILES);
    const long = new Set(others.filter(({ moduleId }) => OWN_LIMIT.test(readFileSync(moduleId, 'utf8'))));
    return [...sorted, ...long, ...others.filter((file) => !long.has(file))];
  }
}
