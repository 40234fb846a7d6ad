import { buildWhatChanged } from '../scripts/build.mjs';

/** Once for all tests: programs that start side by side must not build side by side. */
export default buildWhatChanged;
