/*
 * Builds the functions through which the page asks the main process for chat work and listens to
 * what it pushes. `request` takes a channel key and, where there is an argument, a coercion that
 * shapes it; `subscription` and `signal` take a key alone. Where the page passes separate
 * arguments, a small wrapper packs them into the single value that the channel takes, then calls
 * the request made for it at the top. No state is kept here.
 */
import type { NewSession } from '../shared/engine-session.ts';
import type { ChannelMethods } from './channel-methods.ts';
import type { Argument } from './channels.ts';
import { each, ifGiven, number, onlyTrue, orNull, record, text, unchanged } from './coercions.ts';

/**
 * In a `record`, the `Fields` type demands a coercion for each field of the argument, optional
 * ones too. At run time just the named fields are copied, so a field that is new to a channel has
 * to be listed here or it doesn't reach the main process.
 */
export function createChatBridge({ request, subscription, signal }: ChannelMethods) {
  // `orNull` spares null alone: a session without a folder must be given null, since undefined
  // would go through `String` and arrive as the text 'undefined'. `preset` isn't coerced, and
  // `record` leaves it out when it is undefined.
  const createSession = request(
    'chatCreateSession',
    record({ workingDirectory: orNull(text), temporary: onlyTrue, preset: unchanged }),
  );
  // Made once here rather than in the returned object, because the channel takes one record while
  // the page passes `id` and `patch` apart.
  const patchThread = request('chatPatchThread', record({ id: text, patch: unchanged }));
  const updateThreadGroup = request('chatUpdateThreadGroup', record({ id: text, patch: unchanged }));
  // `unchanged` neither copies nor checks the ids, unlike `each(text)`, which would turn every
  // item into a string.
  const reorderThreadGroups = request('chatReorderThreadGroups', unchanged);
  // `orNull` has to stand around `number`: `Number(null)` is 0, so a missing limit would otherwise
  // turn into a limit of zero.
  const artifacts = request('chatArtifacts', orNull(number));

  // `enabled` of the skill requests goes through `Boolean`, so anything truthy switches a skill
  // on, whereas `temporary` of a new session must be exactly true.
  return {
    ensureEngine: request('chatEnsureEngine'),
    engineState: request('chatEngineState'),
    onEngineStateChanged: subscription('chatEngineStateChanged'),
    onEngineEvent: subscription('chatEngineEvent'),
    onEngineResumed: signal('chatEngineResumed'),
    onStateNotice: subscription('chatStateNotice'),
    models: request('chatModels'),

    pickFolder: request('chatPickFolder'),
    revealPath: request('chatRevealPath', text),
    existingFolders: request('chatExistingFolders', each(text)),
    setWorkingDirectory: request(
      'chatSetWorkingDirectory',
      record({ sessionID: text, directory: text, workingDirectory: orNull(text) }),
    ),
    allowFolderRules: request('chatAllowFolderRules', record({ directory: text, state: text })),

    // With the folder '/a' and no options, `temporary` becomes false and `preset` undefined, so `{
    // workingDirectory: '/a', temporary: false }` is what `record` makes of it. The default `{}`
    // is needed for reading `options.temporary` when the second argument is left out.
    createSession: (workingDirectory: string | null, options: Partial<Pick<NewSession, 'temporary' | 'preset'>> = {}) =>
      createSession({ workingDirectory, temporary: options.temporary ?? false, preset: options.preset }),
    listSessions: request('chatListSessions'),
    loadMessages: request('chatLoadMessages', unchanged),
    earlierVariant: request('chatEarlierVariant', unchanged),
    setTitle: request('chatSetTitle', unchanged),
    deleteSession: request('chatDeleteSession', unchanged),
    discardTemporary: request('chatDiscardTemporary', unchanged),
    forkThread: request('chatForkThread', unchanged),
    forkSession: request(
      'chatForkSession',
      record({
        sessionID: text,
        directory: text,
        workingDirectory: orNull(text),
        messageID: ifGiven(text),
        // The field arrives as true or not at all: `record` drops undefined, so false, 1 and
        // 'true' all lead to a record without it. `onlyTrue` would put an explicit false there
        // instead.
        browserRead: (read) => (read === true ? true : undefined),
      }),
    ),

    unsentTexts: request('chatUnsentTexts'),
    noteUnsentText: request('chatNoteUnsentText', unchanged),

    prompt: request('chatPrompt', unchanged),
    sessionStatus: request('chatSessionStatus', unchanged),
    abort: request('chatAbort', unchanged),
    compact: request('chatCompact', unchanged),
    compaction: request('chatCompaction', unchanged),
    contextBreakdown: request('chatContextBreakdown', unchanged),
    onContextBreakdownChanged: subscription('chatContextBreakdownChanged'),
    reportActiveTurns: request('chatReportActiveTurns', unchanged),
    tablesWaitStatus: request('chatTablesWaitStatus', text),
    workWithParts: request('chatWorkWithParts', text),

    replyPermission: request('chatReplyPermission', unchanged),
    isScriptKept: request('chatIsScriptKept', text),
    pendingPermissions: request('chatPendingPermissions'),
    permissionShown: request('chatPermissionShown', unchanged),
    savedPermissions: request('chatSavedPermissions', text),
    deleteSavedPermission: request('chatDeleteSavedPermission', text),
    replyQuestion: request('chatReplyQuestion', unchanged),
    pendingQuestions: request('chatPendingQuestions', unchanged),

    scheduledTasks: request('chatScheduledTasks', unchanged),
    taskBoard: request('chatTaskBoard'),
    scheduledTaskCommand: request('chatScheduledTaskCommand', unchanged),
    onScheduledTasksChanged: signal('chatScheduledTasksChanged'),
    onTaskNotice: subscription('chatTaskNotice'),
    onTaskOpen: signal('chatTaskOpen'),
    takeTaskOpen: request('chatTakeTaskOpen'),

    skills: request('chatSkills'),
    skillSettings: request('chatSkillSettings'),
    skillPlacements: request('chatSkillPlacements'),
    skillFolders: request('chatSkillFolders'),
    skillBundle: request('chatSkillBundle', text),
    skillBundleById: request('chatSkillBundleById', text),
    setSkillEnabled: request('chatSetSkillEnabled', record({ id: text, enabled: Boolean })),
    setSkillsEnabled: request('chatSetSkillsEnabled', record({ ids: each(text), enabled: Boolean })),
    applySkills: request('chatApplySkills'),

    deviceId: request('chatDeviceId'),
    listThreads: request('chatListThreads', unchanged),
    remoteMessages: request('chatRemoteMessages', text),
    probeThread: request('chatProbeThread', text),
    // The type of `patch` is taken from the channel's own argument, so a change to the channel
    // shows up here as a type error.
    patchThread: (id: string, patch: Argument<'chatPatchThread'>['patch']) => patchThread({ id, patch }),
    patchThreads: request('chatPatchThreads', unchanged),
    searchTranscripts: request('chatSearchTranscripts', unchanged),
    onThreadSynced: subscription('chatThreadSynced'),
    onThreadRefused: subscription('chatThreadRefused'),
    threadGroups: request('chatThreadGroups'),
    createThreadGroup: request('chatCreateThreadGroup', unchanged),
    // `id` is made a string by the request above, while `patch` goes through as the caller built
    // it.
    updateThreadGroup: (id: string, patch: Argument<'chatUpdateThreadGroup'>['patch']) =>
      updateThreadGroup({ id, patch }),
    // The bare list is wrapped as `{ ids }`, the shape of the channel's argument.
    reorderThreadGroups: (ids: Argument<'chatReorderThreadGroups'>['ids']) => reorderThreadGroups({ ids }),
    deleteThreadGroup: request('chatDeleteThreadGroup', text),

    // Called without a limit, or with undefined, it passes null; `artifacts(20)` passes 20.
    artifacts: (limit: number | null = null) => artifacts(limit),
    artifactHead: request('chatArtifactHead', text),
    artifactVersion: request('chatArtifactVersion', record({ artifactId: text, version: number })),
    artifactVersions: request('chatArtifactVersions', text),
    artifactRecords: request('chatArtifactRecords', unchanged),
    artifactRecipe: request('chatArtifactRecipe', unchanged),
    onArtifactSaved: signal('chatArtifactSaved'),

    canTranscribe: request('chatCanTranscribe'),
    keepRecording: request('chatKeepRecording', unchanged),
    keptRecordings: request('chatKeptRecordings'),
    forgetRecording: request('chatForgetRecording', text),
    transcribe: request(
      'chatTranscribe',
      record({ dataUrl: text, mime: text, durationMs: number, language: ifGiven(text) }),
    ),
    convertibleDocuments: request('chatConvertibleDocuments'),
    readDocument: request('chatReadDocument', unchanged),
    readStoredDocument: request('chatReadStoredDocument', unchanged),
    cancelDocument: request('chatCancelDocument', text),
    storeDocument: request('chatStoreDocument', unchanged),
    filePreparation: request('chatFilePreparation', unchanged),

    saveMarkdown: request('chatSaveMarkdown', record({ title: text, markdown: text })),
    saveImage: request('chatSaveImage', record({ filename: text, dataUrl: text })),
    savePicturePdf: request(
      'chatSavePicturePdf',
      record({ spec: unchanged, version: number, savingId: ifGiven(text) }),
    ),
    onPicturePdfBegun: subscription('chatPicturePdfBegun'),
    stopPicturePdf: request('chatStopPicturePdf', text),
    saveDashboardHtml: request(
      'chatSaveDashboardHtml',
      record({ spec: unchanged, version: number, artifactId: orNull(text), mode: text }),
    ),
    saveArtifactRecords: request('chatSaveArtifactRecords', unchanged),
  };
}
