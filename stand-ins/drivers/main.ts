/*
 * Starts one application for each kind, opens the files named on the command line one after
 * another, then hands standard input to the console. The end of that input and the two signals
 * lead to the same quit, which ends the applications first, the drawing browser next and the
 * process last.
 */
import { fstatSync } from 'node:fs';
import { parseArgs } from 'node:util';
import { messageOf } from '../../src/shared/message-of.ts';
import { createApplication } from './application.ts';
import { programFolder } from './connection/endpoint.ts';
import { createConsole } from './console.ts';
import { closeDrawingBrowser } from './files/drawing-browser.ts';
import { KINDS } from './kinds.ts';

const { values, positionals } = parseArgs({ options: { version: { type: 'string' } }, allowPositionals: true });
const say = (line: string) => console.log(line);
const folder = programFolder();
const applications = KINDS.map((kind) => createApplication({ kind, version: values.version ?? '', folder, say }));
const person = createConsole({ applications, say, quit });

for (const file of positionals) {
  // A file that fails to open is reported, and the rest are still opened.
  await person.open(file).catch((error: unknown) => say(`${file}: ${messageOf(error)}`));
}
person.list();
say('Type "help" for what the person can do.');

process.on('SIGINT', quit).on('SIGTERM', quit);
await person.listen(process.stdin);
// Whoever started it holds its input; started without any, it runs until it is ended.
if (process.stdin.isTTY || !fstatSync(0).isCharacterDevice()) quit();

function quit(): void {
  void Promise.all(applications.map((application) => application.quit()))
    .then(closeDrawingBrowser)
    .finally(() => process.exit());
}
