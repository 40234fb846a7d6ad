/*
 * Opens the desktop's file dialog through the portal and returns the chosen paths, or null when
 * nothing was chosen. The portal answers in two steps: the method call only starts the dialog, and
 * the choice comes later as a `Response` signal on a request object. That object's path is worked
 * out beforehand, so listening can begin before the call.
 */
import { fileURLToPath } from 'node:url';
import type { Dispose } from '../../listeners.ts';
import type { FileDialogRequest, ShowFileDialog } from '../system.ts';
import type { SessionBus } from './session-bus.ts';
import type { BusValue, Variant } from './wire-format.ts';

const PORTAL = { destination: 'org.freedesktop.portal.Desktop', path: '/org/freedesktop/portal/desktop' };
const CHOOSER = { ...PORTAL, interface: 'org.freedesktop.portal.FileChooser' };
const BY_PATTERN = 0;

/** The desktop's own file dialog, whichever desktop it is. */
export function createFileDialog(connect: () => Promise<SessionBus>): ShowFileDialog {
  let requests = 0;
  return async (request) => {
    const bus = await connect();
    // The number keeps the paths of dialogs opened over the same connection apart.
    const token = `dialog${++requests}`;
    // The portal builds the request's path from the connection's name: `:1.7` becomes `1_7`, which
    // gives `/request/1_7/dialog1` for the first dialog.
    const sender = bus.name.slice(1).replaceAll('.', '_');
    const answer = nextAnswer(bus, `${PORTAL.path}/request/${sender}/${token}`);
    const options = { handle_token: variant('s', token), ...optionsOf(request) };
    const method = request.pick === 'save' ? 'SaveFile' : 'OpenFile';
    try {
      await bus.call(CHOOSER, method, 'ssa{sv}', ['', request.title, Object.entries(options)]);
      // The wait has no time limit of its own, as a person may leave the dialog open for long.
      return chosenFiles(await answer.body);
    } finally {
      answer.stop();
    }
  };
}

const variant = (signature: string, value: BusValue): Variant => ({ signature, value });

function optionsOf({ pick, filters, folder, name }: FileDialogRequest): Record<string, Variant> {
  const patterns = filters.map(({ name: label, extensions }) => [
    label,
    extensions.map((extension) => [BY_PATTERN, extension === '*' ? '*' : `*.${eitherCase(extension)}`]),
  ]);
  return {
    current_folder: variant('ay', [...Buffer.from(`${folder}\0`)]),
    ...(filters.length > 0 && { filters: variant('a(sa(us))', patterns) }),
    ...(pick === 'save' && { current_name: variant('s', name) }),
    ...(pick !== 'save' && {
      multiple: variant('b', pick === 'files' || pick === 'folders'),
      directory: variant('b', pick === 'folder' || pick === 'folders'),
    }),
  };
}

/** Patterns tell "PDF" from "pdf", people don't. */
const eitherCase = (extension: string) =>
  extension.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`);

function chosenFiles([code, results]: readonly BusValue[]): string[] | null {
  const found = new Map(results as [string, Variant][]).get('uris')?.value as string[] | undefined;
  // Any code but 0 means that the dialog was cancelled or ended otherwise.
  return code === 0 && found ? found.map((address) => fileURLToPath(address)) : null;
}

function nextAnswer(bus: SessionBus, path: string): { body: Promise<readonly BusValue[]>; stop: Dispose } {
  let stop: Dispose = () => {};
  const body = new Promise<readonly BusValue[]>((settle, fail) => {
    const lost = () => fail(new Error('The message bus has closed'));
    bus.closed.addEventListener('abort', lost);
    const request = { path, interface: 'org.freedesktop.portal.Request' };
    const stopListening = bus.onSignal(request, 'Response', settle);
    // Both listeners must go, since the bus outlives the dialog.
    stop = () => {
      stopListening();
      bus.closed.removeEventListener('abort', lost);
    };
  });
  // If the bus closes while the method call is still pending, nobody awaits `body` yet; without
  // this its failure would be reported as an unhandled rejection.
  body.catch(() => {});
  return { body, stop };
}
