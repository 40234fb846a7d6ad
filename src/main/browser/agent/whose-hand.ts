import type { WebPageEvent, WebRequest } from '../../../platform/web/web-pages.ts';
import type { BrowserTab } from '../../../shared/browser-thread.ts';
import { siteOfAddress } from '../../../shared/site-address.ts';
import { pause } from '../../time/clock.ts';
import { NOT_STOPPED } from './stop-errors.ts';

/** What comes of a press comes within this time, but for files. */
const PRESS_MS = 5000;
const FILE_MS = 60_000;
/** Between a window's last word to the page that opened it and its end. */
const CLOSING_MS = 1000;
const POLL_MS = 50;
const NEVER = Number.NEGATIVE_INFINITY;

/** In whose hand a tab is, and with it the windows that the agent opens there. */
interface Hold {
  isAgents: boolean;
  writesStopped: number;
  filesWanted: number;
}

interface HandOrigin {
  readonly openedBy: BrowserTab['openedBy'];
  readonly url?: string;
  readonly steered?: boolean | undefined;
  readonly personSite?: string | undefined;
}

/**
 * Whose hand was last on a tab, the person's or the agent's, and what its page may do because of that.
 *
 * The agent may not send a form: what sends, pays or publishes is for the person to press. Four nets hold it:
 * - `browser-tools/acting/run-flow.ts` hands a button that would send a form over to the person;
 * - `page-scripts/acting/submission-guard.ts` stops a form that the agent's input sends all the same;
 * - `navigateForAgent` in `agent-work.ts` doesn't load a page anew that came from a form;
 * - `maySend` here holds back whatever other data a page sends: `tab-guard.ts` asks it each time.
 *
 * They let through
 * - what leaves by WebSocket or by GET;
 * - what a page sends by itself where the agent only went or read;
 * - what the agent's press has set off but isn't sent yet when the person presses something there, or scrolls there some
 *   seconds later;
 * - what the page has another page of its site send;
 * - what it has a service worker send whose pages have gone, or that fetches in the background;
 * - a form that goes into a window of the person's without naming its page.
 */
export class WhoseHand {
  readonly #openedBy: BrowserTab['openedBy'];
  readonly #opener: WhoseHand | undefined;
  #steered: boolean;
  #personSite: string | null;
  #own: Hold = { isAgents: false, writesStopped: 0, filesWanted: 0 };
  #isActing = false;
  /** Its opener's, while nobody has touched this window since the agent's press opened it. */
  #openers: Hold | null = null;
  /** When either of them last did something here. */
  #usedAt = NEVER;
  #pressedAt = NEVER;
  /** The last press hasn't opened a window yet. */
  #mayOpen = false;
  /** The person's last press or address, until a window or a file has come of it. */
  #askedAt = NEVER;
  /** They bring the tab to the document that comes next. */
  #isLed = false;
  /** When the person last pressed something in a window from here. */
  #windowPressedAt = NEVER;

  constructor({ openedBy, url = '', steered, personSite }: HandOrigin, opener?: WhoseHand) {
    const isByAgent = opener ? opener.#hold.isAgents : openedBy === 'assistant';
    this.#openedBy = openedBy;
    this.#opener = opener;
    this.#steered = steered ?? (isByAgent || opener?.steered === true);
    this.#personSite = personSite ?? (this.#isPersons ? siteOfAddress(url) : null);
    if (!opener) return;
    if (isByAgent) {
      this.#openers = opener.#hold;
      this.#usedAt = performance.now();
    } else {
      this.personMoves();
    }
  }

  /** The agent has brought the tab where it is. */
  get steered(): boolean {
    return this.#steered;
  }

  /** The host that the person chose for it. */
  get personSite(): string | null {
    return this.#personSite;
  }

  get usedAt(): number {
    return this.#usedAt;
  }

  /** How often something was held back that the agent's acts made this page send, or a window from it. */
  get writesStopped(): number {
    return this.#own.writesStopped;
  }

  /** How often the agent's acts made this page ask for a file, which only the person chooses. */
  get filesWanted(): number {
    return this.#own.filesWanted;
  }

  /** What pages send has to be looked at: this one may be sending what the agent has set off. */
  get judgesData(): boolean {
    return this.#isActing || this.#hold.isAgents;
  }

  /** By the person, in the page. */
  touched(how: Extract<WebPageEvent, { kind: 'touched' }>['how']): void {
    if (how !== 'wheel') {
      this.#take('person');
      this.#mayOpen = true;
      this.#pressedAt = this.#usedAt;
      this.#askedAt = this.#usedAt;
      if (this.#opener) this.#opener.#windowPressedAt = this.#usedAt;
    } else if (this.#hold.isAgents) {
      this.#mayOpen = false;
      // What the agent's press sends may leave a moment later: whoever only scrolls hasn't asked for that.
      if (!isRecent(this.#usedAt)) this.#take('person');
    }
  }

  /** To an address of theirs. */
  personLeads(): void {
    this.#steered = this.#openedBy === 'assistant';
    this.personMoves();
  }

  /** Back, forward, to the same document anew, or by a press that opens this window. */
  personMoves(): void {
    this.#askedAt = performance.now();
    this.#isLed = true;
  }

  /** Elsewhere, or to what it is about to do here: what comes of that isn't what the person asked for. */
  agentLeads(): void {
    this.#steered = true;
    this.#forgetAsked();
  }

  agentBegins(): void {
    this.#isActing = true;
    this.#take('agent');
    this.#mayOpen = true;
    this.#pressedAt = this.#usedAt;
  }

  /** It has pressed or typed once more. */
  agentActs(): void {
    // They may have pressed a button that waits for them meanwhile: what comes of that is theirs.
    if (!this.#hold.isAgents && isRecent(this.#pressedAt)) return;
    this.#take('agent');
    this.#pressedAt = this.#usedAt;
  }

  agentEnds(): void {
    this.#isActing = false;
  }

  /** The tab leaves its document. */
  leaving(): void {
    this.#isLed ||= !this.#hold.isAgents && this.#hasPressed;
  }

  arrived(address: string, { withinDocument }: { readonly withinDocument: boolean }): void {
    const isLed = this.#isLed;
    // Many a page sends data to show anything at all.
    if (isLed) this.#takeAnew();
    if (withinDocument) return;
    this.#isLed = false;
    if (isLed || this.#isPersons) this.#personSite = siteOfAddress(address);
  }

  /** What the agent did ends with the page. */
  pageEnded(): void {
    if (this.#hold.isAgents) this.#takeAnew();
  }

  /** By its own page: whoever has signed in or paid in a window wants the page behind it to go on. */
  windowClosed(): void {
    const opener = this.#opener;
    if (opener && !this.#hold.isAgents && this.#pressedAt > opener.#usedAt) opener.#take('person');
  }

  /** Each press is good for one. */
  mayOpenWindow(): boolean {
    const may = this.#hasPressed;
    if (may) this.#forgetAsked();
    return may;
  }

  /** Whoever hasn't pressed anything wouldn't know what the window is for. */
  mayAskForFiles(): boolean {
    if (this.#hold.isAgents) this.#hold.filesWanted += 1;
    return !this.#hold.isAgents;
  }

  mayLoadFile(): boolean {
    const may = isRecent(this.#askedAt, FILE_MS);
    if (may) this.#forgetAsked();
    return may;
  }

  /** After the agent's act, until the person's next touch, the data that a page sends isn't what they have asked for. */
  async maySend({ type, mainFrame }: WebRequest): Promise<boolean> {
    if (!this.#hold.isAgents) return true;
    // The person loads a page anew that came from a form.
    if (mainFrame && this.#isLed) return true;
    if (this.#windowPressedAt > this.#usedAt && (await this.#takenByWindow())) return true;
    // A page counts its visitors whatever they do, and a window goes on with it when the agent has long been elsewhere.
    if (type !== 'Ping' && (!this.#openers || isRecent(this.#usedAt))) this.#hold.writesStopped += 1;
    return false;
  }

  get #hold(): Hold {
    return this.#openers ?? this.#own;
  }

  get #isPersons(): boolean {
    return this.#openedBy === 'person' && !this.#steered;
  }

  get #hasPressed(): boolean {
    return this.#mayOpen && isRecent(this.#pressedAt);
  }

  #take(by: 'person' | 'agent'): void {
    this.#openers = null;
    this.#own.isAgents = by === 'agent';
    this.#usedAt = performance.now();
  }

  /** With another page. The windows of the one before stay in the hand in which they are. */
  #takeAnew(): void {
    if (this.#hold.isAgents) this.#pressedAt = NEVER;
    this.#own = { isAgents: false, writesStopped: 0, filesWanted: 0 };
    this.#take('person');
  }

  /** By a window in which the person was at work: it tells this page so, and closes a moment later. */
  async #takenByWindow(): Promise<boolean> {
    const until = performance.now() + CLOSING_MS;
    while (this.#hold.isAgents && performance.now() < until) await pause(POLL_MS, NOT_STOPPED);
    return !this.#hold.isAgents;
  }

  #forgetAsked(): void {
    this.#mayOpen = false;
    this.#askedAt = NEVER;
    this.#isLed = false;
  }
}

const isRecent = (time: number, withinMs = PRESS_MS) => performance.now() - time <= withinMs;
