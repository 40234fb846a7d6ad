import type { AskPage, PageMessage, RuntimeAnswer } from '../../../page-scripts/commands/page-commands.ts';
import type { PageSnapshot } from '../../../page-scripts/commands/snapshot-request.ts';
import scripts from '../../../page-scripts/page-scripts.ts?script';
import snapshot from '../../../page-scripts/reading/snapshot/page-snapshot.ts?script';
import bridge from '../../../page-scripts/runtime/call-runtime.ts?script';
import { createListeners, type Dispose } from '../../../platform/listeners.ts';
import type { SendToolCommand } from '../../../platform/web/page-tools.ts';
import type { WebPage } from '../../../platform/web/web-pages.ts';
import type { CursorStep } from '../../../shared/cursor-step.ts';
import { createLanes } from '../../../shared/lanes.ts';
import type { Logger } from '../../log/logger.ts';
import { HandoffDesk } from './handoff-desk.ts';
import { takePicture } from './masked-picture.ts';
import { PageActs } from './page-acts.ts';
import { SpiritLife } from './spirit-life.ts';
import type { WhoseHand } from './whose-hand.ts';

const WORLD = 'orvanta-browser';
const BINDING = '__orvantaMain';
const SOURCE = `${scripts}.startPageScripts(${JSON.stringify(BINDING)})`;
const TEXT = `${snapshot}.pageSnapshot(${JSON.stringify({ text: true, maxChars: 1_000_000, redacted: '[скрыто]' })})`;
const MAX_MESSAGE_LENGTH = 1_000_000;
const MAX_KIND_LENGTH = 64;

/** The link to the scripts in one page, through all its documents. */
export interface PageLink {
  readonly bridge: AskPage;
  /** What the scripts can't know: accessibility, and elements by the protocol's numbers. */
  readonly command: SendToolCommand;
  /** Those that share a process with the main frame, which comes first. */
  frameIds(): Promise<readonly string[]>;
  /** Whether something in the page hears a click on this element itself. */
  clickListener(nodeId: number): Promise<boolean>;
  /** What the page's scripts have asked for and not got yet, kept up to date while the agent's turn lasts. */
  openRequests(): Promise<ReadonlySet<string>>;
  readonly isLoading: boolean;
  /** How many documents the main frame has begun to load. */
  readonly navigations: number;
  listen(listener: (event: PageLinkEvent) => void): Dispose;
  readonly handoff: HandoffDesk;
}

export type PageLinkEvent =
  | { readonly kind: 'navigation' }
  /** The page has stopped loading. */
  | { readonly kind: 'loaded' }
  | { readonly kind: 'page'; readonly message: PageMessage };

/** What the tabs themselves do with the link. */
export interface OwnedPageLink extends PageLink {
  readonly life: SpiritLife;
  readonly acts: PageActs;
  /** What the agent has put into the present document would be gone with the page, or the button that waits there. */
  readonly holdsWork: boolean;
  text(): Promise<PageText>;
  picture(): ReturnType<typeof takePicture>;
  /** The agent's turn is over. */
  rest(how: 'end' | 'stop'): void;
}

type PageText = Extract<PageSnapshot, { readonly kind: 'pdf' | 'text' }>;

/** They change what stands in a page. */
const FILLING: ReadonlySet<string> = new Set(['type', 'choose', 'slide']);

interface PageLinkNeeds {
  readonly page: WebPage;
  /** Of the tab. */
  readonly hand: WhoseHand;
  /** A button waits for the person, or does no longer. */
  readonly onHandoff: (desk: HandoffDesk) => void;
  readonly logger: Logger;
}

export function openPageLink({ page, hand, onHandoff, logger }: PageLinkNeeds): OwnedPageLink {
  const events = createListeners<PageLinkEvent>();
  const handoff: HandoffDesk = new HandoffDesk(() => onHandoff(handoff));
  const inLane = createLanes();
  let navigations = 0;
  let isFilledIn = false;
  let { loading } = page.state;

  const tools = page.openTools({
    world: WORLD,
    binding: BINDING,
    source: SOURCE,
    onTold(text) {
      const message = readMessage(text);
      if (!message) {
        logger.warn('Dropped a malformed message from the spirit page scripts');
        return;
      }
      if (message.kind === 'handoff') handoff.noted(message);
      if (message.kind === 'native') acts.take(message);
      if (message.kind === 'page-ready' && message.top) {
        acts.takeDocument();
        life.takeDocument(navigations);
      }
      if (message.kind === 'spirit-at') life.takePlace(message);
      events.tell({ kind: 'page', message });
    },
  });
  page.onEvent((event) => {
    if (event.kind === 'leaving') {
      navigations += 1;
      events.tell({ kind: 'navigation' });
    }
    if (event.kind === 'failed' || (event.kind === 'arrived' && !event.withinDocument)) {
      isFilledIn = false;
      handoff.left();
    }
    const wasLoading = loading;
    loading = page.state.loading;
    if (wasLoading && !loading) events.tell({ kind: 'loaded' });
  });

  const ask: AskPage = async (name, args, timeoutMs) => {
    const call = `${bridge}.callRuntime(${JSON.stringify(name)}, ${JSON.stringify(args)})`;
    // Nobody waits for the press any more, and the page says no word of it.
    if (name === 'stop') handoff.left();
    const answer = (await tools.run(call, timeoutMs)) as RuntimeAnswer<typeof name>;
    if (answer.kind === 'ok') return answer.value;
    throw new Error(answer.kind === 'error' ? answer.error : 'Spirit page scripts are missing in the tab');
  };
  const life = new SpiritLife(ask);
  const askInTurn: AskPage = async (name, args, timeoutMs) => {
    await life.told;
    const steps: readonly CursorStep[] = 'steps' in args ? (args.steps ?? []) : 'step' in args ? [args.step] : [];
    isFilledIn ||= steps.some(({ primitive }) => FILLING.has(primitive));
    return ask(name, args, timeoutMs);
  };
  const acts = new PageActs({ page, hand, ask: askInTurn, tools, logger });
  const veil = (on: boolean) => void ask('spirit.veil', { on }).catch(() => {}); // Then the cursor is in the picture.

  return {
    bridge: askInTurn,
    handoff,
    life,
    acts,
    get holdsWork() {
      return isFilledIn || handoff.pending !== null;
    },
    command: tools.send,
    frameIds: tools.frameIds,
    clickListener: tools.hearsClicks,
    openRequests: tools.openRequests,
    get isLoading() {
      return page.state.loading;
    },
    get navigations() {
      return navigations;
    },
    listen: events.add,
    text: async () => (await tools.run(TEXT)) as PageText,
    picture: () =>
      inLane('pictures', () => {
        const picture = takePicture(tools);
        veil(true);
        return picture.finally(() => veil(false));
      }),
    rest(how) {
      life.release(how);
      tools.rest();
    },
  };
}

/** A site that has broken out of its own world may write anything here. */
function readMessage(text: string): PageMessage | null {
  if (text.length > MAX_MESSAGE_LENGTH) return null;
  try {
    const message = JSON.parse(text) as { readonly kind?: unknown } | null;
    const isMessage = typeof message?.kind === 'string' && message.kind.length <= MAX_KIND_LENGTH;
    return isMessage ? (message as PageMessage) : null;
  } catch {
    return null;
  }
}
