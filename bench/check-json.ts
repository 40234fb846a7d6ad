import { canonicalize, describeJsonDefect } from '../src/contract/canonical-json.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const ROUNDS = 20;
const PARTS = 2000;

/** Checking and writing a long chat, as ratios to `JSON.stringify` of the same chat. */
export function benchCanonicalJson(): Figure[] {
  const chat = longChat();
  const plain = { run: () => JSON.stringify(chat), milliseconds: 0 };
  const check = { run: () => describeJsonDefect(chat), milliseconds: 0 };
  const write = { run: () => canonicalize(chat), milliseconds: 0 };
  const checking: number[] = [];
  const writing: number[] = [];
  for (let round = -3; round < ROUNDS; round += 1) {
    // In turns from either end, so that none always pays for the memory which another left behind.
    for (const work of round % 2 === 0 ? [plain, check, write] : [write, check, plain]) {
      const start = performance.now();
      work.run();
      work.milliseconds = performance.now() - start;
    }
    // The first rounds only warm the code up.
    if (round < 0) continue;
    checking.push(check.milliseconds / plain.milliseconds);
    writing.push(write.milliseconds / plain.milliseconds);
  }
  return [
    { name: 'describeJsonDefect / JSON.stringify', ...medianAndSpread(checking) },
    { name: 'canonicalize / JSON.stringify', ...medianAndSpread(writing) },
  ];
}

/** A chat as the engine records it: answers in Russian, tool calls with English output; about 10 MB. */
function longChat(): unknown {
  const answer = 'Отчёт за третий квартал показывает рост выручки на двенадцать процентов.\n'.repeat(30);
  const output = '{"row": 17, "region": "North", "revenue": 1204.5}\n'.repeat(120);
  const parts = Array.from({ length: PARTS }, (_, i) => {
    const ids = { id: `prt_${i}`, sessionID: 'ses_1', messageID: `msg_${i >> 3}` };
    const time = { start: 1_760_000_000_000 + i, end: 1_760_000_000_400 + i };
    if (i % 2 === 0) return { ...ids, type: 'text', text: `${i} ${answer}`, time };
    return {
      ...ids,
      type: 'tool',
      callID: `call_${i}`,
      tool: 'read',
      state: {
        status: 'completed',
        input: { filePath: `/Документы/отчёт-${i}.xlsx`, offset: 0, limit: 200 },
        output: `${i} ${output}`,
        title: `Отчёт ${i}`,
        metadata: { truncated: false, preview: null, rows: [i, i + 1, i + 2.5] },
        time,
      },
    };
  });
  // Read from text, as chats arrive: built strings would have to be joined first.
  return JSON.parse(JSON.stringify({ info: { id: 'ses_1', title: 'Отчёт' }, parts }));
}
