// Runs the practice server alone; `npm start` then uses it.
import { once } from 'node:events';
import { buildWhatChanged } from './build.mjs';
import { startPracticeServer } from './practice-server.mjs';

await buildWhatChanged();
const { box } = await startPracticeServer(console.log, ...process.argv.slice(2));
await once(box, 'exit');
