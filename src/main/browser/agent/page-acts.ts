import guard from '../../../page-scripts/acting/submission-guard.ts?script';
import type { AskPage, NativeRequest } from '../../../page-scripts/commands/page-commands.ts';
import { PageTimedOut, type PageTools, type ToolInput } from '../../../platform/web/page-tools.ts';
import type { WebPage } from '../../../platform/web/web-pages.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { LogFields, Logger } from '../../log/logger.ts';
import { pause } from '../../time/clock.ts';
import { inputsOf } from './agent-input.ts';
import { throwIfStopped, unlessStopped } from './stop-errors.ts';
import type { WhoseHand } from './whose-hand.ts';

/** An input that the page hasn't answered by then has arrived all the same: it may have opened a dialog. */
const INPUT_LATE_MS = 3000;
/** A page that hangs must not keep the next act waiting. */
const CLOSING_MS = 1000;

/** What an act does in its page beside the cursor's steps. */
export interface TabHands {
  /** A key as `key` steps name it, without others held. Settles when the page has it. */
  press(key: string): Promise<void>;
  /** Settles when all input that the cursor has asked for is with the page. */
  idle(): Promise<void>;
  /** Stops forms that the agent's input would send, in the document that is there now. */
  arm(): Promise<void>;
  /** Since the act began the page, or a window from it, wanted to send data and was stopped: that step is the person's. */
  readonly stoppedWrite: boolean;
  /** Since then the page wanted a file: that is for the person to choose. */
  readonly wantedFile: boolean;
}

interface PageActsNeeds {
  readonly page: WebPage;
  readonly hand: WhoseHand;
  readonly ask: AskPage;
  readonly tools: Pick<PageTools, 'run' | 'input' | 'beforePerson'>;
  readonly logger: Logger;
}

interface InputOutcome {
  readonly sent: boolean;
  readonly error?: string;
}

type Pointer = Extract<ToolInput, { kind: 'pointer' }>;

/** The agent's hands in one page: one act after another, each with real input. */
export class PageActs {
  readonly #needs: PageActsNeeds;
  #lastAct: Promise<void> = Promise.resolve();
  #lastInput: Promise<void> = Promise.resolve();
  /** Of the act that runs. */
  #signal: AbortSignal | null = null;
  /** Where the cursor holds the button down. */
  #held: Pointer | null = null;
  /** Of the present document. */
  readonly #logged = new Set<string>();

  constructor(needs: PageActsNeeds) {
    this.#needs = needs;
    needs.page.onEvent((event) => {
      if (event.kind === 'leaving') this.#logged.clear();
    });
  }

  /** Its form would be sent by the key that was meant for the last one. */
  takeDocument(): void {
    if (this.#signal) this.#begin().catch(() => {}); // It has gone on.
  }

  /** Settles as the work does, and leaves nothing pressed in the page. */
  async run<Result>(
    work: (hands: TabHands, signal: AbortSignal) => Promise<Result>,
    signal: AbortSignal,
  ): Promise<Result> {
    const before = this.#lastAct;
    let end = () => {};
    const ended = new Promise<void>((resolve) => {
      end = resolve;
    });
    this.#lastAct = before.then(() => ended);
    try {
      await unlessStopped(before, signal);
      return await this.#act(work, signal);
    } finally {
      end();
    }
  }

  async #act<Result>(work: (hands: TabHands, signal: AbortSignal) => Promise<Result>, signal: AbortSignal) {
    const { hand, page } = this.#needs;
    const { writesStopped: writesBefore, filesWanted: filesBefore } = hand;
    const hands: TabHands = {
      press: (key) => this.#queue(inputsOf({ op: 'key', key })).then(() => {}),
      idle: () => this.#lastInput,
      arm: () => this.#begin().catch(() => {}), // Whoever acts there hears that it hangs.
      get stoppedWrite() {
        return hand.writesStopped > writesBefore;
      },
      get wantedFile() {
        return hand.filesWanted > filesBefore;
      },
    };
    this.#signal = signal;
    hand.agentBegins();
    try {
      await unlessStopped(page.guarded(), signal);
      await this.#begin();
      throwIfStopped(signal);
      return await unlessStopped(work(hands, signal), signal);
    } finally {
      await this.#end(signal.aborted);
      this.#signal = null;
      hand.agentEnds();
    }
  }

  async #begin(): Promise<void> {
    const { ask, tools } = this.#needs;
    tools.beforePerson(async () => {
      await Promise.all([this.#letGo(), tools.run(`${guard}.letPersonAct()`)]);
      // Nothing guards the page from now on.
      if (!this.#signal) tools.beforePerson(null);
    });
    const [guarded] = await Promise.allSettled([
      tools.run(`${guard}.guardSubmissions()`),
      ask('act.begin', {}),
      ask('busy', { on: true }),
    ]);
    // A page that hangs would take what is done there much later, and unguarded.
    if (guarded.status === 'rejected' && guarded.reason instanceof PageTimedOut) throw guarded.reason;
  }

  async #end(isBrokenOff: boolean): Promise<void> {
    const { ask } = this.#needs;
    // The cursor asks for the release of what it holds; a page that hangs doesn't.
    if (isBrokenOff) await ask('cancel', {}, CLOSING_MS).catch(() => {});
    await this.#lastInput;
    await this.#letGo();
    await Promise.allSettled([ask('act.end', {}, CLOSING_MS), ask('busy', { on: false }, CLOSING_MS)]);
  }

  /** The page must not go on dragging when somebody else moves over it. */
  async #letGo(): Promise<void> {
    if (this.#held) await this.#give({ ...this.#held, type: 'up', buttons: 0 }).catch(() => {}); // The page has gone.
  }

  /** The cursor asks for real input. */
  take(request: NativeRequest): void {
    const fail = () => void this.#needs.ask('native.failed', { id: request.id }).catch(() => {});
    if (!this.#signal) {
      this.#logOnce('Native input of the spirit came outside an action');
      fail();
      return;
    }
    // What the page would do in its place must not be done either.
    if (this.#signal.aborted && request.op !== 'up') return;
    const tell = ({ sent, error }: InputOutcome) => {
      if (!error) return;
      this.#logOnce('Native input of the spirit did not reach the page', { kind: String(request.op), error });
      if (!sent && !this.#signal?.aborted) fail();
    };
    try {
      void this.#queue(inputsOf(request)).then(tell);
    } catch (error) {
      tell({ sent: false, error: messageOf(error) });
    }
  }

  /** Behind what was asked for before: the protocol keeps the order, and in a hidden page each answer takes its time. */
  #queue(inputs: readonly ToolInput[]): Promise<InputOutcome> {
    if (!this.#signal?.aborted) this.#needs.hand.agentActs();
    const given = Promise.allSettled(inputs.map((input) => this.#give(input))).then((results): InputOutcome => {
      const failed = results.find((result) => result.status === 'rejected');
      const sent = results.some((result) => result.status === 'fulfilled');
      return failed ? { sent, error: messageOf(failed.reason) } : { sent };
    });
    this.#lastInput = Promise.all([this.#lastInput, given]).then(() => {});
    return given;
  }

  async #give(input: ToolInput): Promise<void> {
    if (input.kind === 'pointer') {
      // The person's touch has let it go.
      if (input.type === 'up' && !this.#held) return;
      this.#held = input.buttons > 0 ? input : null;
    }
    const answered = new AbortController();
    const given = this.#needs.tools.input(input).finally(() => answered.abort());
    await Promise.race([given, pause(INPUT_LATE_MS, answered.signal)]);
  }

  #logOnce(text: string, fields: LogFields = {}): void {
    const key = `${text} ${fields.kind ?? ''}`;
    if (this.#logged.has(key)) return;
    this.#logged.add(key);
    this.#needs.logger.warn(text, fields);
  }
}
