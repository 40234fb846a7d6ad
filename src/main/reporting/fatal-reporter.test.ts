/*
 * Checks the order, the pause and the failure paths of the fatal reporter against fakes. The fakes
 * and the logger write into one list, so a single comparison shows the order across all of them.
 * Time is a plain number that the test moves by hand.
 */
import { expect, test } from 'vitest';
import { createLogger } from '../log/create-logger.ts';
import { createFatalReporter } from './fatal-reporter.ts';

function makeWorld({ active = true, diskFull = false } = {}) {
  const happened: unknown[] = [];
  const clock = { now: 0 };
  const report = createFatalReporter({
    telemetry: {
      active,
      captureFatal(error, context) {
        happened.push(['event', error, context]);
        return 'event-1';
      },
    },
    failures: {
      file(failure) {
        // Thrown synchronously, before anything is recorded, as a failed write of the bundle would
        // be.
        if (diskFull) throw new Error('disk full');
        happened.push(['filed', failure]);
        return {
          async send(eventId) {
            happened.push(['sent', eventId]);
            // Sending is recorded first and then fails, so each send also exercises the reporter's
            // handling of a rejection.
            throw new Error('no way');
          },
        };
      },
    },
    logger: createLogger('main', (line) => happened.push(JSON.parse(line).message)),
    now: () => clock.now,
  });
  return { happened, clock, report };
}

test('files first, then tells the service, then sends; one report of a source in five minutes', async () => {
  const { happened, clock, report } = makeWorld();
  const error = new Error('Engine entered a fatal state: crash');
  report('engine', error, { generation: 3 });
  report('engine', error);
  report('unhandledRejection', null);
  // The rejected sends are logged in microtasks; one turn lets both run before the list is
  // compared.
  await Promise.resolve();
  expect(happened).toEqual([
    ['filed', { fatalSource: 'engine', generation: 3 }],
    ['event', error, { source: 'engine', generation: 3 }],
    ['sent', 'event-1'],
    'Skipped a repeat fatal report',
    ['filed', { fatalSource: 'unhandledRejection' }],
    ['sent', null],
    'Sending a fatal bug report failed',
    'Sending a fatal bug report failed',
  ]);
  // Exactly the length of the pause, measured from the first report at 0, which is already enough
  // for a new one.
  clock.now = 5 * 60_000;
  report('engine', error);
  // Eight entries from before plus filed, event and sent. The failure of this last send is not
  // logged yet, as nothing has been awaited since.
  expect(happened).toHaveLength(11);
});

test('a full disk costs the bundle, not the event; without a receiver there is neither', () => {
  const full = makeWorld({ diskFull: true });
  full.report('startup', new Error('x'));
  // There is no 'sent' entry: without a bundle there is nothing to send, but the event still goes
  // out.
  expect(full.happened).toMatchObject(['Collecting a fatal bug report failed', ['event', {}, { source: 'startup' }]]);
  const inert = makeWorld({ active: false });
  inert.report('startup', new Error('x'));
  expect(inert.happened).toEqual([]);
});
