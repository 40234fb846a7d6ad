/*
 * Folds a made-up stream of engine events into one answer and compares the time with that of
 * parsing the same events from JSON. The payloads are strings made once, and each round parses
 * them afresh and feeds them to a new accumulator, so no round inherits state from another.
 */
import { TurnAccumulator } from '../src/renderer/turn/messages/turn-accumulator.ts';
import type { RelayedEvent } from '../src/shared/engine-event.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const EVENTS = 10_000;
const EVENTS_A_FRAME = 5;
/** Between them a text streams in. */
const EVENTS_A_CALL = 100;
const ROUNDS = 15;

/** Making an answer of 10,000 events, one state a frame, as a ratio to parsing them. */
export function benchFoldedEvents(): Figure[] {
  const payloads = Array.from({ length: EVENTS }, (_, index) => JSON.stringify(eventAt(index)));
  const ratios: number[] = [];
  // The first rounds only warm the code up.
  for (let round = -3; round < ROUNDS; round += 1) {
    const started = performance.now();
    const events: RelayedEvent[] = payloads.map((payload) => JSON.parse(payload));
    const parsed = performance.now();
    const answer = new TurnAccumulator();
    for (const [index, event] of events.entries()) {
      answer.ingest(event);
      // Asks for the state after events 0, 5, 10 and so on, which makes 2,000 states for 10,000
      // events.
      if (index % EVENTS_A_FRAME === 0) answer.content();
    }
    // This last state is inside the timed span too: it takes in events 9,996 to 9,999, which came
    // after the last frame.
    if (answer.content().length === 0) throw new Error('The events made no answer');
    if (round >= 0) ratios.push((performance.now() - parsed) / (parsed - started));
  }
  return [{ name: 'engine events folded / parsed', ...medianAndSpread(ratios) }];
}

/**
 * One message in a repeating pattern: event 1 opens the first text, 2 to 99 add words to it, 100
 * is a finished tool call, 101 opens the next text. Deltas find their part by an ID made from the
 * index, so 102 to 199 all go to prt_text_1.
 */
function eventAt(index: number): RelayedEvent {
  const messageID = 'msg_01JH5B3QAV';
  const textID = `prt_text_${Math.floor(index / EVENTS_A_CALL)}`;
  const told = (type: string, properties: RelayedEvent['properties']) => ({
    type,
    sessionID: 'ses_01JH5B3Q8Z',
    directory: '/home/anna/chats/0f6c2f0e',
    properties,
  });
  // Has to come before the check for tool calls, which index 0 would pass as well.
  if (index === 0) {
    return told('message.updated', {
      info: { id: messageID, role: 'assistant', time: { created: 1_760_000_000_000 } },
    });
  }
  if (index % EVENTS_A_CALL === 1) {
    return told('message.part.updated', { part: { id: textID, messageID, type: 'text', text: '' } });
  }
  if (index % EVENTS_A_CALL === 0) {
    const state = {
      status: 'completed',
      input: { filePath: `/Документы/отчёт-${index}.xlsx` },
      output: 'Строка за строкой\n'.repeat(100),
      title: 'отчёт.xlsx',
      time: { start: 1_760_000_000_000, end: 1_760_000_000_400 },
    };
    const part = { id: `prt_${index}`, messageID, type: 'tool', callID: `call_${index}`, tool: 'read', state };
    return told('message.part.updated', { part });
  }
  return told('message.part.delta', { messageID, partID: textID, field: 'text', delta: `слово ${index} ` });
}
