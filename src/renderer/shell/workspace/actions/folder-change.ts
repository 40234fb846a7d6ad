/*
 * Moves the open chat to another folder, either given by the caller or picked in a dialog. A draft
 * changes only in the view, while a chat with a session has its running answer stopped first and
 * then asks the engine. The person may go elsewhere during each wait, so the open chat is looked
 * up again before the view is touched.
 */
import { bridge, refusalOf } from '../../../page-bridge.ts';
import { stopEngine } from '../../../turn/following/turn-stop.ts';
import type { ActiveChat } from '../active-chat.ts';
import type { ChatActionDeps } from './chat-action-deps.ts';
import { rememberFolder } from './recent-folders.ts';

const STOP_FOR_FOLDER = {
  title: 'Сменить папку? Текущий ответ будет прерван',
  body: 'Отзыв доступа мгновенный: ассистент перестанет читать и писать в прежнюю папку прямо сейчас, а начатый ответ останется недописанным.',
  confirmLabel: 'Сменить и прервать',
  cancelLabel: 'Отмена',
};

/** Gives the open chat another folder to work in: this one, or one that the person chooses. */
export type FolderChange = (chosen?: string | null) => Promise<void>;

export function createFolderChange(deps: ChatActionDeps): FolderChange {
  const { open, ask, focusComposer, refreshSessions, tellFailure } = deps;
  /** Null when the open chat isn't the one for which the folder was chosen. */
  const stillOpen = ({ id, viewKey }: ActiveChat) => {
    const { chat } = open.state;
    // The view key comes first because a draft keeps it when it gets its session and a new id. The
    // current chat is returned, not the earlier one, so such a draft is then handled as a chat
    // with a session.
    return chat && (chat.viewKey ?? chat.id) === (viewKey ?? id) ? chat : null;
  };

  return async function changeFolder(chosen = null) {
    const { chat: before } = open.state;
    if (!before || before.readOnly) return;
    // Checked before the question about stopping, so nobody gives up an answer for a folder that
    // isn't there.
    if (chosen !== null && (await isGone(chosen))) {
      return tellFailure('Папка не сменилась', `Папки больше нет на месте: ${chosen}`);
    }
    const { running } = open.thread;
    if (running && !(await ask(STOP_FOR_FOLDER))) return;
    // Nothing has been stopped yet: closing the picker gives null and leaves the answer running.
    const path = chosen ?? (await pickFolder());
    focusComposer();
    const chat = stillOpen(before);
    if (path === null || !chat) return;
    if (chat.draft) {
      // A draft has no session to tell; `materialize` later passes this folder on when it creates
      // one.
      open.replace({ ...chat, workingDirectory: path, resolvedWorkingDirectory: path });
    } else {
      const session = { sessionID: chat.id, directory: chat.directory };
      if (running) await stopEngine(session);
      // A rejected call becomes a refusal like any other, so both end in the same message.
      const changed = await bridge()
        .chat.setWorkingDirectory({ ...session, workingDirectory: path })
        .catch(refusalOf);
      if (!changed.ok) return tellFailure('Папка не сменилась', changed.reason);
      const now = stillOpen(chat);
      // Spread over the chat as it is now, to keep what changed in it during the call.
      if (now) open.replace({ ...now, ...changed.value });
      refreshSessions();
    }
    if (!chat.temporary) rememberFolder(path);
  };
}

/**
 * Two leading slashes of either kind: `\\server\share` and `//server/share` match, `C:\work`
 * doesn't.
 */
const NETWORK_PATH = /^[\\/]{2}/;

/** Network folders are left unasked: looking at one would already sign in there. */
async function isGone(folder: string): Promise<boolean> {
  if (NETWORK_PATH.test(folder)) return false;
  return (await bridge().chat.existingFolders([folder])).length === 0;
}

async function pickFolder(): Promise<string | null> {
  const picked = await bridge().chat.pickFolder();
  return picked.kind === 'picked' ? picked.path : null;
}
