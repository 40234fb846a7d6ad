/*
 * Builds the payloads and their framed forms once, then in each round times two passes over them:
 * a bare JSON.parse, and the full path through decoder, normaliser, journal and relay. The two
 * times of a round give one ratio, and the ratios of the kept rounds give the one figure returned.
 */
import { normaliseEngineEvent } from '../src/main/engine/connection/engine-event-stream.ts';
import { SseDecoder } from '../src/main/engine/connection/sse-decoder.ts';
import { EngineEventJournal } from '../src/main/engine/events/engine-event-journal.ts';
import { engineEventRelay } from '../src/main/engine/events/engine-event-relay.ts';
import { appPlaces, thisPerson } from '../src/main/engine/paths/app-places.ts';
import { engineDirectories } from '../src/main/engine/workspace/engine-directories.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const EVENTS = 100_000;
const ROUNDS = 7;

/** The way of 100,000 streamed words through the main process, as a ratio to parsing their frames alone. */
export async function benchEngineEvents(): Promise<Figure[]> {
  const payloads = Array.from({ length: EVENTS }, (_, word) => JSON.stringify(textEvent(word)));
  // The blank line ends an event in the stream format, so each piece carries one whole event.
  const pieces = payloads.map((payload) => `data: ${payload}\n\n`);

  const ratios: number[] = [];
  // The first round only warms the code up.
  for (let round = -1; round < ROUNDS; round += 1) {
    const parsing = measure(() => {
      for (const payload of payloads) JSON.parse(payload);
    });
    // This pass parses each payload too, so a ratio of 2 means that all the other steps together
    // cost as much as parsing.
    const passing = measure(() => passOn(pieces));
    if (round >= 0) ratios.push(passing / parsing);
  }
  return [{ name: 'engine events passed on / parsed', ...medianAndSpread(ratios) }];
}

function passOn(pieces: readonly string[]): void {
  // Decoder, journal and relay are made anew on each call, so no round starts with what an earlier
  // one gathered.
  const decoder = new SseDecoder();
  const journal = new EngineEventJournal({ info() {} });
  const relay = engineEventRelay({
    places: appPlaces('/orvanta', thisPerson(), engineDirectories('/orvanta/engine')),
    platform: process.platform,
    hostNames: () => [],
  });
  for (const piece of pieces) {
    for (const payload of decoder.push(piece)) {
      // An empty payload must stop here, as JSON.parse throws on an empty string.
      const event = payload && normaliseEngineEvent(JSON.parse(payload));
      if (!event) continue;
      journal.record(event);
      // Not waited for: whatever the relay puts off until later falls outside the measured time.
      void relay(event);
    }
  }
}

function textEvent(word: number) {
  return {
    directory: '/home/anna/.config/orvanta/accounts/7/engine/chats/0f6c2f0e',
    payload: {
      id: `evt_${word}`,
      type: 'message.part.delta',
      properties: {
        sessionID: 'ses_01JH5B3Q8Z',
        messageID: 'msg_01JH5B3QAV',
        partID: 'prt_01JH5B3QC4',
        field: 'text',
        delta: `слово ${word} `,
      },
    },
  };
}

/**
 * The work has to be synchronous, since a promise would be timed only until it is returned.
 */
function measure(work: () => void): number {
  const started = performance.now();
  work();
  return performance.now() - started;
}
