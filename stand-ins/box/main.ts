import { readFileSync } from 'node:fs';
import { parseArgs } from 'node:util';
import { messageOf } from '../../src/shared/message-of.ts';
import { serveBox } from './serve-box.ts';

const { values } = parseArgs({
  options: {
    data: { type: 'string' },
    port: { type: 'string' },
    secure: { type: 'boolean' },
    empty: { type: 'boolean' },
    'client-config': { type: 'string' },
    'update-feed': { type: 'string' },
  },
});
if (!values.data) {
  console.error(
    'Usage: box --data FOLDER [--port N] [--secure] [--empty] [--client-config FILE.json] [--update-feed FILE.yml]',
  );
  process.exit(2);
}

// Whoever started the box holds this pipe; its end is theirs.
process.stdin.on('end', () => process.exit()).on('error', () => process.exit());
process.stdin.resume();

const { 'client-config': clientConfig, 'update-feed': updateFeed } = values;
await serveBox({
  data: values.data,
  ...(values.port && { port: Number(values.port) }),
  secure: values.secure ?? false,
  examples: !values.empty,
  settings: {
    ...(clientConfig && { clientConfig: JSON.parse(readFileSync(clientConfig, 'utf8')) }),
    ...(updateFeed && { updateFeed: readFileSync(updateFeed, 'utf8') }),
  },
  onAddress: (address, accounts) => console.log(JSON.stringify({ address, accounts })),
}).catch((error: unknown) => {
  console.error(messageOf(error));
  process.exit(1);
});
