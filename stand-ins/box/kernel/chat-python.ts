import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { CellStatus } from '../../../src/contract/kernel.ts';
import { messageOf } from '../../../src/shared/message-of.ts';
import { type CellOutput, createCellOutput } from './cell-output.ts';
import moduleSource from './orvanta.py?raw';
import runCells from './run-cells.py?raw';
import { startSandboxedPython } from './sandbox.ts';

const START_TIMEOUT_MS = 30_000;
/** No answer of ours is as long: somebody else writes into the pipe. */
const MESSAGE_MAX_CHARS = 1_000_000;

const messageSchema = z.discriminatedUnion('op', [
  z.object({ op: z.literal('ready') }),
  z.object({ op: z.literal('ask'), question: z.unknown() }),
  z.object({ op: z.literal('done'), status: z.enum(['ok', 'error', 'oom']), cpuMs: z.int().min(0) }),
]);
type Message = z.infer<typeof messageSchema>;

export interface CellToRun {
  readonly seq: number;
  readonly code: string;
  readonly timeoutMs: number;
}

export interface CellOutcome {
  readonly status: Exclude<CellStatus, 'running'>;
  readonly preview: string;
  readonly cpuMs: number;
}

/** What a cell asks of the server by way of `orvanta`; what it throws, the cell hears. */
export type AnswerCell = (question: unknown) => Promise<unknown>;

/** A Python process that keeps the variables of its cells. */
export interface ChatPython {
  /** One at a time. After any other end than "ok" and "error" the process is gone. */
  run(cell: CellToRun): Promise<CellOutcome>;
  readonly ended: Promise<void>;
  end(): void;
}

interface RunningCell {
  readonly output: CellOutput;
  readonly begunMs: number;
  /** Told by Python, or by whoever ends it. */
  told: Omit<CellOutcome, 'preview'> | null;
  settle(outcome: CellOutcome): void;
}

/** Null where there is no sandbox for it, or no Python. */
export async function startChatPython(answer: AnswerCell): Promise<ChatPython | null> {
  const child = startSandboxedPython();
  const [, stdout, stderr, commands, answers] = child.stdio as [
    null,
    NodeJS.ReadableStream,
    NodeJS.ReadableStream,
    NodeJS.WritableStream,
    NodeJS.ReadableStream,
  ];
  let running: RunningCell | null = null;
  let complaint = '';
  let unread = '';
  let becomeReady = () => {};
  const ready = new Promise<void>((resolve) => {
    becomeReady = resolve;
  });
  const ended = new Promise<void>((resolve) => {
    child.once('close', () => resolve());
  });
  const end = () => void child.kill('SIGKILL');

  const settle = ({ output, told, begunMs, settle }: RunningCell) => {
    running = null;
    settle({ ...(told ?? { status: 'lost', cpuMs: Date.now() - begunMs }), preview: output.text() });
  };
  const settleWhenWhole = () => {
    // A process without memory is of no use to the next cell, which waits until it is gone.
    if (running?.told?.status === 'oom') end();
    else if (running?.told && running.output.isWhole()) settle(running);
  };
  const send = (message: object | string) => commands.write(`${JSON.stringify(message)}\n`);
  const take = (message: Message) => {
    if (message.op === 'ready') becomeReady();
    else if (message.op === 'ask') {
      answer(message.question).then(
        (value) => send({ value }),
        (error: unknown) => send({ error: messageOf(error) }),
      );
    } else if (running) {
      running.told ??= { status: message.status, cpuMs: message.cpuMs };
      settleWhenWhole();
    }
  };

  stdout.setEncoding('utf8').on('data', (text: string) => {
    running?.output.add(text);
    settleWhenWhole();
  });
  stderr.setEncoding('utf8').on('data', (text: string) => {
    complaint = (complaint + text).slice(-1000);
  });
  answers.setEncoding('utf8').on('data', (text: string) => {
    const lines = (unread + text).split('\n');
    unread = lines.pop() ?? '';
    const messages = lines.map(readMessage);
    if (unread.length > MESSAGE_MAX_CHARS || messages.includes(null)) return end();
    for (const message of messages) if (message) take(message);
  });
  // Writing to a process that has just ended fails; its end is told by "close".
  commands.on('error', () => {});
  child.on('error', (error) => {
    complaint = error.message;
  });

  send(runCells);
  send(moduleSource);
  const patience = setTimeout(end, START_TIMEOUT_MS);
  const isReady = await Promise.race([ready.then(() => true), ended.then(() => false)]);
  clearTimeout(patience);
  if (!isReady) {
    console.error(`Python cells need bubblewrap and Python, of the system's own packages: ${complaint.trim()}`);
    return null;
  }
  return {
    end,
    ended,
    run: ({ code, seq, timeoutMs }) =>
      new Promise((resolve) => {
        const mark = `\0${randomUUID()}\0`;
        const begunMs = Date.now();
        const cell: RunningCell = {
          output: createCellOutput(mark),
          begunMs,
          told: null,
          settle(outcome) {
            clearTimeout(timer);
            resolve(outcome);
          },
        };
        const timer = setTimeout(() => {
          cell.told ??= { status: 'timeout', cpuMs: Date.now() - begunMs };
          end();
        }, timeoutMs);
        running = cell;
        // At once, if it has ended meanwhile.
        void ended.then(() => {
          if (running === cell) settle(cell);
        });
        send({ code, seq, mark });
      }),
  };
}

function readMessage(line: string): Message | null {
  try {
    return messageSchema.parse(JSON.parse(line));
  } catch {
    return null;
  }
}
