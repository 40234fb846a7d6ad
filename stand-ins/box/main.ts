/*
 * Starts the box from the command line. Options and the environment are read first, then the end
 * of standard input is tied to the end of the process, and only then is serveBox awaited, with the
 * options turned into numbers, file contents and defaults. Standard output gets the address and
 * accounts as JSON, while complaints go to standard error.
 */
import { readFileSync } from 'node:fs';
import { parseArgs } from 'node:util';
import { messageOf } from '../../src/shared/message-of.ts';
import { outsideModelIn } from './language-model/outside-model.ts';
import { serveBox } from './serve-box.ts';

const USAGE = `Options:
  --data FOLDER           where it keeps everything
  --port N                otherwise the port it had before
  --empty                 without examples
  --chats N               with so many chats of two other computers
  --sales N               with a table of so many rows, to make dashboards of
  --people N              with so many people in all
  --browser-sign-in       people may sign in on its own page, too
  --faults                POST, GET and DELETE /control make it fail, list what it was asked, mend it;
                          /control/services does so to the outside services that its connectors lead to
  --secure                https, with a certificate of its own: certificate.pem in the data folder
  --client-config FILE    what the organisation sets for its applications, as JSON
  --update-feed FILE      the update feed, as YAML
  --preparation MS        how long it takes to prepare a file that somebody has uploaded
With STAND_MODEL_URL, STAND_MODEL_KEY and STAND_MODEL_NAME set, that OpenAI-compatible model answers.`;

/**
 * Function declarations are hoisted, but USAGE is not: it has to be set before this call, as fail
 * prints it.
 */
const { values, outsideModel } = readOptions();
// Whoever started the box holds this pipe; its end is theirs.
process.stdin.on('end', () => process.exit()).on('error', () => process.exit());
// Standard input stays paused until something reads it, and without this the end event would not
// come.
process.stdin.resume();

const { 'client-config': clientConfig, 'update-feed': updateFeed, preparation } = values;
// Texts become numbers here; a port of '0' is passed on, since a non-empty string is truthy, while
// an empty one counts as missing.
await serveBox({
  data: values.data ?? fail('--data is missing'),
  ...(values.port && { port: Number(values.port) }),
  secure: values.secure ?? false,
  examples: !values.empty,
  manyChats: Number(values.chats ?? 0),
  manySales: Number(values.sales ?? 0),
  manyPeople: Number(values.people ?? 0),
  control: values.faults ?? false,
  settings: {
    browserSignIn: values['browser-sign-in'] ?? false,
    ...(clientConfig && { clientConfig: JSON.parse(readFileSync(clientConfig, 'utf8')) }),
    ...(updateFeed && { updateFeed: readFileSync(updateFeed, 'utf8') }),
    ...(preparation && { preparationMs: Number(preparation) }),
    outsideModel,
  },
  onAddress: (address, accounts) => console.log(JSON.stringify({ address, accounts })),
}).catch((error: unknown) => {
  console.error(messageOf(error));
  // Code 1 is for a box that failed, 2 for options that could not be used.
  process.exit(1);
});

function readOptions() {
  try {
    // Strict by default: an unknown option or a stray argument throws, and the catch below turns
    // that into the usage text.
    const { values } = parseArgs({
      options: {
        data: { type: 'string' },
        port: { type: 'string' },
        empty: { type: 'boolean' },
        chats: { type: 'string' },
        sales: { type: 'string' },
        people: { type: 'string' },
        'browser-sign-in': { type: 'boolean' },
        faults: { type: 'boolean' },
        secure: { type: 'boolean' },
        'client-config': { type: 'string' },
        'update-feed': { type: 'string' },
        preparation: { type: 'string' },
      },
    });
    return { values, outsideModel: outsideModelIn(process.env) };
  } catch (error) {
    return fail(messageOf(error));
  }
}

function fail(reason: string): never {
  console.error(`${reason}\n${USAGE}`);
  process.exit(2);
}
