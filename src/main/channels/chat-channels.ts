/*
 * Holds the table that answers the chat requests. In a row, `takes` checks the raw payload and
 * `otherwise` is the answer when it doesn't pass; `run` then works on the services of the account,
 * while `answer` works on the app and so needs no account. Most rows only pass the checked request
 * on, and the services' own results go back to the page. Where the order of steps matters, the row
 * spells it out: stopping a turn ends it in the browser first, and a permission reply checks the
 * file, then approves the script, then answers the engine.
 */
import { z } from 'zod';
import { asJsonObject } from '../../contract/json-object.ts';
import type { ChatResult } from '../../shared/chat-result.ts';
import { variantRequestSchema } from '../../shared/earlier-variant.ts';
import {
  compactionRequestSchema,
  engineIdSchema,
  historyPieceRequestSchema,
  newSessionSchema,
  sessionForkSchema,
  sessionRefSchema,
  threadForkSchema,
  workingDirectoryChangeSchema,
} from '../../shared/engine-session.ts';
import type { PublicEngineState } from '../../shared/engine-state.ts';
import { FILE_CHANGED } from '../../shared/permission-labels.ts';
import { type PermissionReply, permissionReplySchema, questionReplySchema } from '../../shared/permission-reply.ts';
import { promptRequestSchema } from '../../shared/prompt-request.ts';
import { refusal, success } from '../../shared/result.ts';
import { TASK_COMMANDS } from '../../shared/task-board.ts';
import { unsentNoteSchema } from '../../shared/unsent-text.ts';
import { existingFolders } from '../files/existing-folders.ts';
import type { ScriptApprovals } from '../office/blender/script-approvals.ts';
import { anyText, withTexts } from './loose-texts.ts';
import { REQUEST_FAILS, type RequestRows } from './request-row.ts';

/**
 * Stands in for both engine rows while there is no account, so that the page gets a state it can
 * show instead of an error.
 */
const ENGINE_IDLE: PublicEngineState = { status: 'idle', reason: 'catalog-unavailable' };
const INVALID_CHAT = refusal('Invalid chat');

/** The chats: which there are, their turns from the person's message to its end, and what the agent asks there. */
export const chatRows = {
  chatEnsureEngine: { withoutAccount: ENGINE_IDLE, run: ({ chat }) => chat.ensureEngine() },
  chatEngineState: { withoutAccount: ENGINE_IDLE, run: ({ chat }) => chat.engineState() },
  chatModels: { run: ({ chat }) => chat.models() },
  chatDeviceId: { answer: ({ deviceId }) => deviceId },

  chatCreateSession: {
    takes: z.preprocess(asJsonObject, newSessionSchema),
    otherwise: INVALID_CHAT,
    // A temporary chat gets no preset even when one was sent: with `temporary` true the bracket is
    // false and becomes null. Otherwise the preset goes through, or null when there is none.
    run: ({ chat }, { workingDirectory, temporary, preset }) =>
      chat.createSession(workingDirectory, temporary, (!temporary && preset) || null),
  },
  chatPickFolder: { answer: ({ fileDialogs }) => fileDialogs.pickFolder() },
  chatExistingFolders: { answer: (_, paths) => existingFolders(paths) },
  chatRevealPath: { answer: ({ fileDialogs }, path) => fileDialogs.revealPath(typeof path === 'string' ? path : '') },
  chatSetWorkingDirectory: {
    takes: withTexts(['sessionID', 'directory'], workingDirectoryChangeSchema),
    otherwise: INVALID_CHAT,
    run: ({ chat }, change) => chat.setWorkingDirectory(change),
  },
  chatAllowFolderRules: {
    takes: withTexts(['directory', 'state'], z.object({ directory: z.string(), state: z.string() })),
    otherwise: refusal('Invalid consent'),
    async run({ chat, tasks }, consent) {
      // Awaited before the tasks hear of the consent; if it throws, they are not told.
      const outcome = await chat.allowFolderRules(consent);
      tasks.consentGiven();
      return outcome;
    },
  },
  chatListSessions: { run: ({ chat }) => chat.listSessions() },
  chatLoadMessages: {
    takes: z.union([historyPieceRequestSchema, sessionRefSchema]),
    otherwise: INVALID_CHAT,
    // A zod union gives the first schema that matches, so the request for a piece, which asks for
    // more, is tried before the plain chat reference. The `before` key then tells which of the two
    // it was.
    run: ({ chat }, wanted) => ('before' in wanted ? chat.loadHistoryPiece(wanted) : chat.loadMessages(wanted)),
  },
  chatEarlierVariant: {
    takes: variantRequestSchema,
    otherwise: INVALID_CHAT,
    // `read` gives a bare value, so it is wrapped here; a rejection goes on to the caller and
    // doesn't become a success.
    run: async ({ earlierVariants }, { sessionID, before }) => success(await earlierVariants.read(sessionID, before)),
  },
  chatRemoteMessages: {
    takes: anyText,
    otherwise: INVALID_CHAT,
    run: ({ chat }, threadId) => chat.remoteMessages(threadId),
  },
  chatSetTitle: {
    takes: sessionRefSchema.extend({ title: z.string() }),
    otherwise: refusal('Invalid title'),
    run: ({ chat }, request) => chat.setTitle(request),
  },
  chatDeleteSession: {
    takes: sessionRefSchema,
    otherwise: INVALID_CHAT,
    run: ({ chat }, session) => chat.deleteSession(session),
  },
  chatDiscardTemporary: {
    takes: withTexts(['sessionID', 'directory'], sessionRefSchema),
    // There is nothing to discard where no chat is named.
    otherwise: success(null),
    async run({ chat }, session) {
      // What the discarding returns is not passed on: the answer is a success unless this throws.
      await chat.discardTemporary(session);
      return success(null);
    },
  },
  chatForkThread: {
    takes: threadForkSchema,
    otherwise: refusal('Invalid fork'),
    run: ({ chat }, fork) => chat.forkThread(fork),
  },
  chatForkSession: {
    takes: sessionForkSchema,
    otherwise: refusal('Invalid fork'),
    run: ({ chat }, fork) => chat.forkSession(fork),
  },

  // The chats of all devices, as the server lists them; the list checks by itself what it is asked.
  chatListThreads: { run: ({ threads }, query) => threads.listThreads(query) },
  chatProbeThread: { run: ({ threads }, id) => threads.probeThread(id) },
  chatPatchThread: { run: ({ threads }, edit) => threads.patchThread(edit) },
  chatPatchThreads: { run: ({ threads }, edits) => threads.patchThreads(edits) },
  chatThreadGroups: { run: ({ threads }) => threads.groups() },
  chatCreateThreadGroup: { run: ({ threads }, group) => threads.createGroup(group) },
  chatUpdateThreadGroup: { run: ({ threads }, edit) => threads.updateGroup(edit) },
  chatReorderThreadGroups: { run: ({ threads }, order) => threads.reorderGroups(order) },
  chatDeleteThreadGroup: { run: ({ threads }, id) => threads.deleteGroup(id) },
  chatSearchTranscripts: { run: ({ threads }, query) => threads.searchTranscripts(query) },

  chatUnsentTexts: {
    run({ chat, unsentTexts }) {
      // The request does more than read: the chat is told that the words are taken up before the
      // list is returned.
      chat.wordsTakenUp();
      return success(unsentTexts.list());
    },
  },
  chatNoteUnsentText: {
    takes: unsentNoteSchema,
    otherwise: true,
    // It belongs to whoever sits there now, not to the next one who would be waited for.
    answer: ({ accounts }, note) => accounts.current()?.unsentTexts.note(note) ?? true,
    onFault: true,
  },
  chatPrompt: {
    takes: promptRequestSchema,
    otherwise: refusal('Invalid prompt'),
    run: ({ chat }, request) => chat.prompt(request),
  },
  chatAbort: {
    takes: sessionRefSchema,
    otherwise: INVALID_CHAT,
    // Gets the app, not the account's services, and ends the turn in the browser before the engine
    // is asked to abort. The test of a stopped turn holds this order.
    first: ({ browserTabs }, { sessionID }) => browserTabs.turns.ended(sessionID, 'stop'),
    run: ({ chat }, session) => chat.abort(session),
  },
  chatSessionStatus: {
    takes: sessionRefSchema,
    otherwise: INVALID_CHAT,
    run: ({ chat }, session) => chat.sessionStatus(session),
  },
  chatReportActiveTurns: {
    takes: z.array(z.unknown()).transform((ids) => ids.filter((id) => typeof id === 'string')),
    otherwise: undefined,
    withoutAccount: undefined,
    // Entries that are not strings were dropped by `takes` without spoiling the rest: `['s1', 7]`
    // arrives as `['s1']`. Only a payload that is no list ends in `otherwise`.
    run: ({ chat }, sessionIDs) => chat.reportActiveTurns(sessionIDs),
  },
  chatTablesWaitStatus: {
    takes: z.string(),
    otherwise: null,
    withoutAccount: null,
    // Null also stands for an unreadable chat and a missing account, so the page can't tell these
    // cases apart.
    run: ({ chat }, sessionID) => chat.tablesWaitStatus(sessionID),
  },
  chatWorkWithParts: {
    takes: z.string(),
    otherwise: undefined,
    withoutAccount: undefined,
    run: ({ chat }, sessionID) => chat.workWithParts(sessionID),
  },

  chatReplyPermission: {
    takes: permissionReplySchema,
    otherwise: refusal('Invalid permission reply'),
    async run({ account, chat }, reply, { scriptApprovals }) {
      // Comes before anything is approved or sent. When the file is no longer as the person was
      // told, the script gets no approval and the engine no answer.
      if (reply.file && !(await account.isAsTold(reply.file))) return refusal(FILE_CHANGED);
      // The method is handed over detached and later called as plain `send(reply)`, so
      // `replyPermission` must not depend on `this`.
      return replyWithApproval(reply, chat.replyPermission, scriptApprovals);
    },
  },
  chatIsScriptKept: {
    takes: z.string(),
    otherwise: false,
    // Asked of the app's approvals, so it works without an account; a payload that is no string
    // counts as not kept.
    answer: ({ scriptApprovals }, script) => scriptApprovals.isKept(script),
  },
  chatPendingPermissions: { run: ({ account }) => account.pendingPermissions() },
  chatSavedPermissions: {
    takes: anyText,
    otherwise: refusal('Invalid project'),
    run: ({ chat }, projectID) => chat.savedPermissions(projectID),
  },
  chatDeleteSavedPermission: {
    takes: anyText.pipe(engineIdSchema),
    otherwise: refusal('Invalid saved permission'),
    // The id passes two checks, first as text and then as an id of the engine; an empty one is
    // refused before the chat hears of it.
    run: ({ chat }, id) => chat.deleteSavedPermission(id),
  },
  chatReplyQuestion: {
    takes: questionReplySchema,
    otherwise: refusal('Invalid question reply'),
    run: ({ chat }, reply) => chat.replyQuestion(reply),
  },
  chatPendingQuestions: {
    takes: anyText,
    otherwise: refusal('Invalid folder'),
    run: ({ chat }, directory) => chat.pendingQuestions(directory),
  },

  chatCompact: {
    takes: compactionRequestSchema,
    otherwise: refusal('Invalid compaction'),
    run: ({ chat }, request) => chat.compact(request),
  },
  chatCompaction: {
    takes: z.string(),
    otherwise: 'idle',
    withoutAccount: 'idle',
    // `idle` also answers an unreadable chat and a missing account, so the page then sees no
    // compaction under way.
    run: ({ chat }, sessionID) => chat.compaction(sessionID),
  },
  chatContextBreakdown: {
    takes: z.string(),
    otherwise: null,
    withoutAccount: null,
    run: ({ contextBreakdowns }, sessionID) => contextBreakdowns.read(sessionID),
  },

  chatScheduledTasks: {
    takes: z.string(),
    otherwise: [],
    withoutAccount: REQUEST_FAILS,
    // An unreadable chat gets an empty list, but a missing account fails the request, so that it
    // isn't mistaken for a chat without tasks.
    run: ({ tasks }, sessionID) => tasks.list(sessionID),
  },
  chatTaskBoard: { withoutAccount: REQUEST_FAILS, run: ({ tasks }) => tasks.board() },
  chatScheduledTaskCommand: {
    takes: z.object({ sessionID: z.string(), id: z.string(), command: z.enum(TASK_COMMANDS) }),
    otherwise: refusal('Invalid task command'),
    run: ({ tasks }, command) => tasks.command(command),
  },
  chatPermissionShown: {
    takes: z.string().min(1),
    otherwise: undefined,
    withoutAccount: undefined,
    // An empty id doesn't reach the tasks: `takes` wants at least one character.
    run: ({ tasks }, permissionID) => tasks.permissionShown(permissionID),
  },
  chatTakeTaskOpen: { answer: ({ seating }) => seating.takeTaskOpen() },

  chatSaveMarkdown: { answer: ({ fileDialogs }, request) => fileDialogs.saveThreadMarkdown(request) },
  chatSaveImage: { answer: ({ fileDialogs }, request) => fileDialogs.saveChatImage(request) },
} satisfies Partial<RequestRows>;

/**
 * Answers the engine's request. The script that the person approved with it may run from before the engine reads the
 * answer, and no longer when the answer doesn't arrive.
 */
async function replyWithApproval(
  reply: PermissionReply,
  send: (reply: PermissionReply) => Promise<ChatResult<null>>,
  approvals: Pick<ScriptApprovals, 'grant' | 'revoke'>,
): Promise<ChatResult<null>> {
  const { response, approvedScript } = reply;
  // Only a reply of `once` that carries a script needs the approval held around it. With `always`,
  // or without a script, the reply is just sent and nothing is granted or revoked here.
  if (response !== 'once' || typeof approvedScript !== 'string') return send(reply);
  // Has to come before `send`: the engine may start the script as soon as it reads the answer,
  // before the promise settles here.
  approvals.grant(approvedScript);
  // Stays false when `send` throws, so the `finally` below treats a failure like a refusal.
  let arrived = false;
  try {
    const outcome = await send(reply);
    // A refusal comes back as a value, not as a throw, so `ok` has to be looked at. With `ok`
    // false the script is revoked and the refusal still returned.
    arrived = outcome.ok;
    return outcome;
  } finally {
    // Runs after a throw as well, and the error then goes on to the caller. After a reply that
    // arrived the approval stays; nothing in this function takes it back.
    if (!arrived) approvals.revoke(approvedScript);
  }
}
