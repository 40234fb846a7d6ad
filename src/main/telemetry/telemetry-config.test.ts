/*
 * Runs one config refresh against a fake session and records what was stored, what the telemetry
 * was told and what was logged. The table pairs server replies with the receiver that should
 * result; the last test replaces the session while the request is under way.
 */
import { expect, test } from 'vitest';
import type { BoxReply } from '../../shared/box-reply.ts';
import { createLogger } from '../log/create-logger.ts';
import type { AppSettings, TelemetrySettings } from '../settings/settings-store.ts';
import { refreshTelemetryConfig } from './telemetry-config.ts';

const config = {
  dsn: 'https://key@box.example/1',
  telemetryEnabled: true,
  environment: 'production',
  release: 'box-7',
  acceptedDocumentMimes: [],
};

async function refresh(reply: BoxReply, switchMeanwhile = false) {
  const stored: AppSettings[] = [];
  const told: TelemetrySettings[] = [];
  const log: string[] = [];
  // Each call gives a new object with the same origin, so a replaced session can't be told from
  // the old one by its address.
  const connect = () => ({
    address: () => ({ origin: 'https://box.example' }),
    request: async () => {
      // Swaps the session before the reply is returned, as if the person had moved on during the
      // request.
      if (switchMeanwhile) session = connect();
      return reply;
    },
  });
  let session = connect();
  await refreshTelemetryConfig({
    session: () => session,
    settings: {
      update(part) {
        stored.push(part);
        return part;
      },
    },
    telemetry: { refresh: (settings) => told.push(settings) },
    logger: createLogger('telemetry', (line) => log.push(JSON.parse(line).message)),
  });
  // Settings and telemetry must get the same values, or neither gets any.
  expect(stored.map(({ telemetry }) => telemetry)).toEqual(told);
  return { told: told[0] ?? null, log };
}

const answer = (change: object, status = 200): BoxReply => ({
  outcome: 'response',
  status,
  body: { ...config, ...change },
});
const FOREIGN = 'Telemetry receiver is not hosted by the box';
const INSECURE = 'Telemetry config names a receiver that is not an https URL; ignoring it';

// The third column is the receiver taken over, with null when nothing was stored. A foreign
// receiver is taken with a warning, an insecure one is refused with a warning, and a failed or
// malformed answer changes nothing and logs nothing.
test.each<[string, BoxReply, string | null, string[]]>([
  ['a receiver of the server itself', answer({}), config.dsn, []],
  ['no receiver', answer({ dsn: '' }), '', []],
  ['a foreign receiver', answer({ dsn: 'https://k@reports.example/1' }), 'https://k@reports.example/1', [FOREIGN]],
  ['an insecure receiver', answer({ dsn: 'http://k@box.example/1' }), null, [INSECURE]],
  ['a receiver that is no address', answer({ dsn: 'reports' }), null, [INSECURE]],
  ['half an answer', answer({ release: 7 }), null, []],
  ['an error', answer({}, 500), null, []],
  ['no answer', { outcome: 'unreachable' }, null, []],
])('%s', async (_, reply, dsn, warnings) => {
  const { told, log } = await refresh(reply);
  expect(told?.dsn ?? null).toBe(dsn);
  expect(log).toEqual(warnings);
});

test('an answer of a server that was left meanwhile is not kept', async () => {
  expect((await refresh(answer({}), true)).told).toBeNull();
});
