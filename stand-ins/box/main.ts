import { parseArgs } from 'node:util';
import { messageOf } from '../../src/shared/message-of.ts';
import { serveBox } from './serve-box.ts';

const { values } = parseArgs({ options: { data: { type: 'string' }, port: { type: 'string' } } });
if (!values.data) {
  console.error('Usage: box --data FOLDER [--port N]');
  process.exit(2);
}

// Whoever started the box holds this pipe; its end is theirs.
process.stdin.on('end', () => process.exit()).on('error', () => process.exit());
process.stdin.resume();

await serveBox({
  data: values.data,
  ...(values.port && { port: Number(values.port) }),
  onAddress: (address, accounts) => console.log(JSON.stringify({ address, accounts })),
}).catch((error: unknown) => {
  console.error(messageOf(error));
  process.exit(1);
});
