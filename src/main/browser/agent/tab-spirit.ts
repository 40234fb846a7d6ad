import { createListeners, type Dispose } from '../../../platform/listeners.ts';
import type { SendToolCommand } from '../../../platform/web/page-tools.ts';
import type { WebPage } from '../../../platform/web/web-pages.ts';
import type { Logger } from '../../log/logger.ts';
import snapshot from '../../page/reading/snapshot/page-snapshot.ts?script';
import scripts from '../../page/runtime/page-scripts.ts?script';
import bridge from '../../page/runtime/spirit-bridge.ts?script';
import type {
  AnswerOf,
  ArgumentsOf,
  PageCommandName,
  PageMessage,
  SpiritAnswer,
} from '../../page-commands/page-commands.ts';
import type { PageSnapshot } from '../../page-commands/snapshot-request.ts';
import { takePicture } from './masked-picture.ts';

const WORLD = 'orvanta-browser';
const BINDING = '__orvantaMain';
const SOURCE = `${scripts}.startPageScripts(${JSON.stringify(BINDING)})`;
const TEXT = `${snapshot}.pageSnapshot(${JSON.stringify({ text: true, maxChars: 1_000_000, redacted: '[скрыто]' })})`;
const MAX_MESSAGE_LENGTH = 1_000_000;
const MAX_KIND_LENGTH = 64;

/** The link to the scripts in one page, through all its documents. */
export interface TabSpirit {
  /** Runs a command of `PageCommands` in the page's main frame; fails with the page's own message. */
  bridge<Name extends PageCommandName>(
    name: Name,
    args: ArgumentsOf<Name>,
    timeoutMs?: number,
  ): Promise<AnswerOf<Name>>;
  /** What the scripts can't know: accessibility, and elements by the protocol's numbers. */
  readonly command: SendToolCommand;
  /** Those that share a process with the main frame, which comes first. */
  frameIds(): Promise<readonly string[]>;
  /** Whether something in the page hears a click on this element itself. */
  clickListener(nodeId: number): Promise<boolean>;
  readonly isLoading: boolean;
  /** How many documents the main frame has begun to load. */
  readonly navigations: number;
  listen(listener: (event: SpiritEvent) => void): Dispose;
}

export type SpiritEvent =
  | { readonly kind: 'navigation' }
  /** The page has stopped loading. */
  | { readonly kind: 'loaded' }
  | { readonly kind: 'page'; readonly message: PageMessage };

/** What the tabs themselves do with the link. */
export interface OwnedSpirit extends TabSpirit {
  text(): Promise<PageText>;
  picture(): ReturnType<typeof takePicture>;
  /** The agent's turn is over. */
  rest(): void;
}

type PageText = Extract<PageSnapshot, { readonly kind: 'pdf' | 'text' }>;

export function openTabSpirit(page: WebPage, logger: Logger): OwnedSpirit {
  const events = createListeners<SpiritEvent>();
  let navigations = 0;
  let { loading } = page.state;

  const tools = page.openTools({
    world: WORLD,
    binding: BINDING,
    source: SOURCE,
    onTold(text) {
      const message = readMessage(text);
      if (message) events.tell({ kind: 'page', message });
      else logger.warn('Dropped a malformed message from the spirit page scripts');
    },
  });
  page.onEvent(({ kind }) => {
    if (kind === 'leaving') {
      navigations += 1;
      events.tell({ kind: 'navigation' });
    }
    const wasLoading = loading;
    loading = page.state.loading;
    if (wasLoading && !loading) events.tell({ kind: 'loaded' });
  });

  return {
    async bridge<Name extends PageCommandName>(name: Name, args: ArgumentsOf<Name>, timeoutMs?: number) {
      const call = `${bridge}.spiritBridge(${JSON.stringify(name)}, ${JSON.stringify(args)})`;
      const answer = (await tools.run(call, timeoutMs)) as SpiritAnswer<Name>;
      if (answer.kind === 'ok') return answer.value;
      throw new Error(answer.kind === 'error' ? answer.error : 'Spirit page scripts are missing in the tab');
    },
    command: tools.send,
    frameIds: tools.frameIds,
    clickListener: tools.hearsClicks,
    get isLoading() {
      return page.state.loading;
    },
    get navigations() {
      return navigations;
    },
    listen: events.add,
    text: async () => (await tools.run(TEXT)) as PageText,
    picture: () => takePicture(tools),
    rest: tools.rest,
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
