import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { coalesced } from '../../../shared/coalesced.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import type { PublicEngineState } from '../../../shared/engine-state.ts';
import { type CatalogStatus, visibleSelection } from '../../composer/model-picker/model-choice.ts';
import { bridge } from '../../page-bridge.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import type { ChatActions } from './actions/chat-actions.ts';
import type { ActiveChat } from './active-chat.ts';
import type { OpenChat } from './open-chat.ts';
import { readStoredModel, storeModelNames } from './stored-model.ts';

const CATALOG_RETRY_MS = 10_000;
/** How long the first chat waits for the models: it can be read without them, and the server may say nothing. */
const CATALOG_PATIENCE_MS = 2000;
const NOT_STARTED = 'Ассистент не запустился. Проверьте, что сервер доступен, и попробуйте ещё раз.';

export interface WorkspaceStartState {
  readonly engine: PublicEngineState;
  readonly catalog: CatalogStatus;
  readonly models: readonly CatalogModel[];
  /** The first chat is on its way. */
  readonly starting: boolean;
  /** Why it didn't come. */
  readonly problem: string | null;
}

interface WorkspaceStartDeps {
  readonly open: OpenChat;
  readonly actions: Pick<ChatActions, 'openSession' | 'openTarget' | 'reopenActive' | 'newChat'>;
  /** The chats of this device, the latest first. */
  readSessions(): Promise<readonly LocalSession[]>;
  /** The chat was made for a message that never reached it, whose text waits in a new chat. */
  wasMadeInVain(chat: ActiveChat): boolean;
  /** What the engine offers may have changed. */
  onReady(): void;
}

export interface WorkspaceStart extends Observable<WorkspaceStartState> {
  /** Starts the agent engine for the signed-in account, learns which models there are, and opens the first chat. */
  bootstrap(): Promise<void>;
  /** Settles once the engine runs, or can't be started. */
  engineTried(): Promise<void>;
  /** Opens a chat of this device; false when there is none of this id. */
  openChat(id: string): Promise<boolean>;
  /** Opens the chat whose notification the person has clicked: now, or once the first chat is there. */
  openClickedTask(): void;
  /** Takes what the main process says of the engine. */
  takeEngine(engine: PublicEngineState): void;
  /** Asks again for models that the server couldn't tell, until it does. Gives back what ends it. */
  watchCatalog(): () => void;
}

export function createWorkspaceStart({ open, actions, readSessions, ...deps }: WorkspaceStartDeps): WorkspaceStart {
  const start = createObservable<WorkspaceStartState>({
    engine: { status: 'idle', reason: null },
    catalog: 'loading',
    models: [],
    starting: true,
    problem: null,
  });

  function takeUpWork(): void {
    deps.onReady();
    if (open.state.chat?.unread) void actions.reopenActive();
  }

  const readModels = coalesced(async () => {
    const models = await bridge().chat.models();
    if (models.ok) storeModelNames(models.value);
    start.set(models.ok ? { catalog: 'ready', models: models.value } : { catalog: 'unreachable' });
  });

  /** False when the engine isn't there. */
  async function startEngine(): Promise<boolean> {
    const engine = await bridge().chat.ensureEngine();
    start.set({ engine });
    if (engine.status !== 'ready') return false;
    const models = readModels();
    // Also when that comes after the first chat: the models are asked for again only once they count as unreachable.
    models.catch(() => start.set({ catalog: 'unreachable' }));
    await Promise.race([models, new Promise((resolve) => setTimeout(resolve, CATALOG_PATIENCE_MS))]);
    if (open.state.modelId === null) open.chooseModel(readStoredModel());
    takeUpWork();
    const { chat } = open.state;
    // Nobody could tell before whether it is this device's.
    if (chat?.readOnly && !chat.unread) void actions.reopenActive();
    return true;
  }

  function isOpenInVain(): boolean {
    const { chat } = open.state;
    return chat !== null && deps.wasMadeInVain(chat);
  }

  async function openFirstChat(isWanted: () => boolean): Promise<void> {
    const sessions = await readSessions().catch(() => []);
    if (!isWanted() || open.state.chat) return;
    const roots = sessions.filter(({ parentID }) => parentID === null);
    const latest = roots.find(({ directory }) => directory) ?? roots[0];
    if (latest) await actions.openSession(latest);
    if (!latest || isOpenInVain()) actions.newChat();
  }

  function engineTried(): Promise<void> {
    return new Promise((resolve) => {
      const look = () => {
        if (start.state.starting && start.state.engine.status !== 'ready') return;
        stopLooking();
        resolve();
      };
      const stopLooking = start.subscribe(look);
      look();
    });
  }

  async function openChat(id: string): Promise<boolean> {
    const session = (await readSessions()).find((known) => known.id === id);
    if (session) actions.openTarget({ kind: 'local', session });
    return session !== undefined;
  }

  async function openClicked(): Promise<void> {
    const id = await bridge().chat.takeTaskOpen();
    if (id) await openChat(id);
  }

  async function bootstrap(): Promise<void> {
    const isWanted = open.watchWants();
    start.set({ catalog: 'loading', starting: true, problem: null });
    const started = await startEngine().catch((error: unknown) => {
      console.error(error);
      return false;
    });
    if (started) await openFirstChat(isWanted);
    else start.set({ catalog: 'unreachable', problem: NOT_STARTED });
    start.set({ starting: false });
    if (started) await openClicked().catch(console.error);
  }

  return Object.assign(start, {
    bootstrap,
    engineTried,
    openChat,
    openClickedTask() {
      if (!start.state.starting) openClicked().catch(console.error);
    },
    takeEngine(engine: PublicEngineState) {
      start.set({ engine });
      if (engine.status !== 'ready') return;
      if (start.state.catalog === 'unreachable') void bootstrap();
      // A start that is under way does it itself.
      else if (start.state.catalog === 'ready') takeUpWork();
    },
    watchCatalog() {
      const catchUp = async () => {
        const { engine, catalog, problem } = start.state;
        if (engine.status !== 'ready' || catalog !== 'unreachable' || problem !== null) return;
        await readModels();
        // Whatever else the server offers couldn't be read then, either.
        if (start.state.catalog === 'ready') deps.onReady();
      };
      const timer = setInterval(() => void catchUp().catch(console.error), CATALOG_RETRY_MS);
      return () => clearInterval(timer);
    },
  });
}

/** The model that the next message goes to: one that is no longer offered makes way for the first that is. */
export function chosenModel(
  modelId: string | null,
  { models, catalog }: Pick<WorkspaceStartState, 'models' | 'catalog'>,
): string | null {
  return models.length === 0 && catalog !== 'ready' ? modelId : visibleSelection(modelId, models);
}

/** A message can be sent. */
export function isReady({ engine, models, catalog }: WorkspaceStartState): boolean {
  return engine.status === 'ready' && (catalog !== 'loading' || models.length > 0);
}
