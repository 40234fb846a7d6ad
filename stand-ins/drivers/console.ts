/*
 * Turns typed lines into actions on the open documents of several applications. Lines are run
 * strictly one after another: the first word is looked up among the common commands, then among
 * those that the current document brings along. The key of the current document is the one state
 * kept here; everything else is read anew from the applications. Errors of a command are said to
 * the person, and the next line is taken as usual.
 */
import { extname } from 'node:path';
import { createInterface } from 'node:readline';
import { messageOf } from '../../src/shared/message-of.ts';
import type { Application } from './application.ts';

interface ConsoleDeps {
  readonly applications: readonly Application[];
  say(line: string): void;
  quit(): void;
}

interface Command {
  readonly takes?: string;
  readonly does: string;
  run(text: string): unknown;
}

interface Shown {
  readonly application: Application;
  readonly key: string;
  readonly title: string;
  readonly documentId: string | null;
}

/** What the person does in their Office programs, as commands of one line each. */
export function createConsole({ applications, say, quit }: ConsoleDeps) {
  /** The document that the person works in. */
  let current: string | null = null;

  // Ordered by application, then by opening. The numbers of the list are places in this order, so
  // they shift: after the first document is closed, the second becomes number 1.
  const shown = (): Shown[] =>
    applications.flatMap((application) =>
      [...application.documents].map(([key, { title, documentId }]) => ({ application, key, title, documentId })),
    );
  // An empty name means the current document. Otherwise a number goes before a title: "2" is the
  // second document, and a document titled "2" is found only when there are fewer than two. Other
  // text gives NaN, which finds no place, and is compared with the titles.
  const named = (name: string): Shown => {
    const all = shown();
    const found =
      name === ''
        ? all.find(({ key }) => key === current)
        : (all[Number(name) - 1] ?? all.find(({ title }) => title === name));
    // Also reached when the current document has been closed, as its key is kept but no longer
    // found.
    if (!found) throw new Error(name === '' ? 'Activate a document first.' : `No document ${name}: see "list".`);
    return found;
  };
  async function open(path: string): Promise<void> {
    // The file's ending is compared in lower case, so a kind has to state its extension in lower
    // case too.
    const application = applications.find(({ kind }) => kind.extension === extname(path).toLowerCase());
    if (!application) {
      throw new Error(`Only ${applications.map(({ kind }) => kind.extension).join(', ')} files can be opened.`);
    }
    // Set only after opening has succeeded; a failed attempt leaves the current document as it
    // was.
    current = await application.open(path);
  }
  const list = () => {
    for (const [index, { application, key, title, documentId }] of shown().entries()) {
      // Each application can have an active document, but only one document in all is current.
      const marks = [
        documentId ?? 'not connected',
        key === application.active && 'active',
        key === current && 'current',
      ];
      say(`  ${index + 1}  ${title}  (${application.kind.type}, ${marks.filter(Boolean).join(', ')})`);
    }
  };

  const commands: Readonly<Record<string, Command>> = {
    list: { does: 'shows the open documents', run: list },
    open: {
      takes: 'FILE',
      does: 'opens a file',
      async run(path) {
        await open(path);
        list();
      },
    },
    close: {
      takes: '[DOCUMENT]',
      does: 'closes the document, by its number or name; without one the current',
      async run(name) {
        const { application, key } = named(name);
        await application.close(key);
        list();
      },
    },
    activate: {
      takes: 'DOCUMENT',
      does: 'goes to the document, which is the current one from then on',
      run(name) {
        const { application, key } = named(name);
        current = key;
        application.activate(key);
        list();
      },
    },
    dialog: {
      takes: '[TITLE]',
      does: 'a dialog is open in the current application, which does nothing else meanwhile',
      // Without a title the text is empty, which still opens a dialog. The application is found
      // through the current document, so one has to be open.
      run: (title) => named('').application.showDialog(title),
    },
    done: { does: 'the dialog is closed', run: () => named('').application.showDialog(null) },
    help: { does: 'shows this', run: help },
    quit: { does: 'closes everything', run: quit },
  };

  /** What only applications of one kind know. */
  const ownCommands = () => {
    const found = shown().find(({ key }) => key === current);
    return found?.application.documents.get(found.key)?.document.person ?? {};
  };

  function help(): void {
    const lines = [
      ...Object.entries(commands).map(([name, { takes = '', does }]) => [`${name} ${takes}`, does]),
      ...Object.entries(ownCommands()).map(([name, { takes }]) => [`${name} ${takes}`, 'in the current document']),
    ];
    for (const [call, does] of lines) say(`  ${call?.padEnd(24)} ${does}`);
  }

  async function run(line: string): Promise<void> {
    // Splits off the first word and trims the rest: "close  my file.txt " gives "close" and "my
    // file.txt". Spaces inside the rest stay.
    const [, name = '', text = ''] = /^\s*(\S*)\s*(.*?)\s*$/.exec(line) ?? [];
    if (name === '') return;
    // Asks for own properties only, since a typed "toString" would otherwise find what every
    // object inherits.
    const command = Object.hasOwn(commands, name) ? commands[name] : undefined;
    try {
      if (command) return void (await command.run(text));
      if (!Object.hasOwn(ownCommands(), name)) return say(`No command ${name}: see "help".`);
      const { application, key } = named('');
      // Waits its turn among the hub's requests for this document. A dialog doesn't hold it up,
      // since only the hub's requests are checked for one.
      const said = await application.use(key, ({ person }) => person[name]?.run(text) ?? Promise.resolve(''));
      if (said) say(said);
    } catch (error) {
      say(messageOf(error));
    }
  }

  return {
    open,
    list,
    /** Takes what is typed until it ends, one line after another. */
    async listen(input: NodeJS.ReadStream): Promise<void> {
      // Awaiting each run keeps a pasted block of commands in order.
      for await (const line of createInterface({ input })) await run(line);
    },
  };
}
