import { DEFAULT_PERMISSION_MODE, type PermissionMode, readStoredMode } from '../../permissions/permission-mode.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import { type ActiveChat, sessionIdOf } from './active-chat.ts';

export interface OpenChatState {
  readonly chat: ActiveChat | null;
  /** The model that the person has chosen; null while there is none. */
  readonly modelId: string | null;
  /** Whether the agent asks the person here. */
  readonly mode: PermissionMode;
  /** Another chat that is wanted and comes later, by its id. */
  readonly opening: string | null;
}

export interface ThreadReport {
  readonly running: boolean;
  /** There is at least one message. */
  readonly started: boolean;
}

/** Holds the one chat that is open, and what the person wants to open next. */
export interface OpenChat extends Observable<OpenChatState> {
  /** Opens a chat, whatever was asked for before. */
  show(chat: ActiveChat, modelId?: string | null): void;
  /** Puts a newer record in the place of the open chat's. */
  replace(chat: ActiveChat): void;
  chooseModel(modelId: string | null): void;
  chooseMode(mode: PermissionMode): void;
  /** Another chat is wanted, and comes later. Tells whether nothing else has been wanted since. */
  want(id: string): () => boolean;
  /** The open chat is wanted after all. */
  stay(): void;
  /** Tells whether no other chat has been wanted since. */
  watchWants(): () => boolean;
  /** What the chat's view has told last. */
  readonly thread: ThreadReport;
  reportThread(thread: ThreadReport): void;
}

export function createOpenChat(): OpenChat {
  const open = createObservable<OpenChatState>({
    chat: null,
    modelId: null,
    mode: DEFAULT_PERMISSION_MODE,
    opening: null,
  });
  let thread: ThreadReport = { running: false, started: false };
  let wants = 0;
  const watchWants = () => {
    const latest = wants;
    return () => latest === wants;
  };
  const change = (state: Partial<OpenChatState>) => {
    wants += 1;
    open.set(state);
  };
  return {
    get state() {
      return open.state;
    },
    subscribe: open.subscribe,
    show: (chat, modelId = open.state.modelId) =>
      change({ chat, modelId, mode: readStoredMode(sessionIdOf(chat)), opening: null }),
    replace: (chat) => open.set({ chat }),
    chooseModel: (modelId) => open.set({ modelId }),
    chooseMode: (mode) => open.set({ mode }),
    want(id) {
      change({ opening: id });
      return watchWants();
    },
    stay: () => change({ opening: null }),
    watchWants,
    get thread() {
      return thread;
    },
    reportThread(report) {
      thread = report;
    },
  };
}
