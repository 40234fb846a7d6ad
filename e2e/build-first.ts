import type { TestProject } from 'vitest/node';
import { buildWhatChanged } from '../scripts/build.mjs';

/** Once for each run. The programs that the tests start are told so. */
export default async function buildFirst(project: TestProject): Promise<void> {
  project.onTestsRerun(buildWhatChanged);
  await buildWhatChanged();
  process.env.ORVANTA_BUILT = 'yes';
}
