/*
 * Maps short keys to channel names and lets TypeScript work out from a key what travels over its
 * channel. The builders `request`, `send` and `push` return the name they are given, so at run
 * time an entry is a plain string, and argument, answer and payload live only in its type. From
 * the table follow ChannelTypes, then the key unions, then Argument, Answer and Payload, with
 * which the bridge's method builders type their signatures. A new entry therefore reaches them all
 * without another edit. The imports are types alone and load nothing at run time.
 */
import type { z } from 'zod';
import type {
  ArtifactRecipeView,
  ArtifactRecordsView,
  ArtifactSummary,
  ArtifactVersionSummary,
  ArtifactVersionView,
  ArtifactView,
} from '../contract/artifacts.ts';
import type {
  FileDeleted,
  FileDeleteMode,
  FileReplaced,
  FileUsage,
  LibraryFile,
  LibraryListQuery,
} from '../contract/files.ts';
import type { SkillBundleView } from '../contract/skill-bundle.ts';
import type {
  ThreadGroupCreate,
  ThreadGroupListView,
  ThreadGroupReorder,
  ThreadGroupUpdate,
  ThreadGroupView,
} from '../contract/thread-groups.ts';
import type { ThreadBulkPatch, ThreadMessagesView, ThreadView, threadListQuerySchema } from '../contract/threads.ts';
import type { TranscriptSearchView, transcriptSearchQuerySchema } from '../contract/transcript-search.ts';
import type { WebInput, WebViewNews } from '../platform/messages/web-view.ts';
import type { ApplicationInfo } from '../shared/application-info.ts';
import type { BoxReply } from '../shared/box-reply.ts';
import type {
  AgentMode,
  Bounds,
  BrowserReadsSnapshot,
  BrowserShortcut,
  BrowserThread,
  NavigateAction,
  PageSnapshot,
  RecentSite,
  TabRef,
} from '../shared/browser-thread.ts';
import type { BugReportOutcome, BugReportSubmission } from '../shared/bug-report-submission.ts';
import type { CatalogModel } from '../shared/catalog-model.ts';
import type { ChatResult, FolderConsentRequest, PendingRequests } from '../shared/chat-result.ts';
import type { ConnectionDrop, ConnectionStart, ConnectorKeys, KeySubmission } from '../shared/connector-connection.ts';
import type { ContextBreakdown } from '../shared/context-breakdown.ts';
import type { CursorFrame, Point } from '../shared/cursor-frame.ts';
import type {
  DashboardPageExport,
  DashboardPageSaveOutcome,
  DashboardTarget,
  KeptAnswer,
  PicturePdfRequest,
  RecordsAnswer,
  RecordsExportRequest,
  RecordsPageRequest,
  RecordsSaveOutcome,
} from '../shared/dashboard-requests.ts';
import type {
  DocumentRequest,
  DocumentText,
  FilePreparationRequest,
  PreparedFile,
  StoredDocument,
} from '../shared/document-reading.ts';
import type { NamedVariant, VariantRequest } from '../shared/earlier-variant.ts';
import type { RelayedEvent } from '../shared/engine-event.ts';
import type {
  CompactionRequest,
  CompactionState,
  CreatedSession,
  HistoryPiece,
  HistoryPieceRequest,
  LocalSession,
  NewSession,
  SessionFork,
  SessionRef,
  ThreadFork,
  WorkingDirectory,
  WorkingDirectoryChange,
} from '../shared/engine-session.ts';
import type { PublicEngineState } from '../shared/engine-state.ts';
import type { FolderPick, SaveOutcome } from '../shared/file-dialog-outcomes.ts';
import type { InterfaceLogRecord } from '../shared/interface-log-record.ts';
import type { KeptRecording } from '../shared/kept-recording.ts';
import type {
  BlenderStatus,
  BlenderSwitch,
  CellLink,
  OfficeAddinStatus,
  OfficeApplication,
} from '../shared/local-applications.ts';
import type { MenuCommand } from '../shared/menu-commands.ts';
import type { OpenedFile } from '../shared/opened-file.ts';
import type { PermissionReply, QuestionReply, SavedPermission } from '../shared/permission-reply.ts';
import type { PromptRequest } from '../shared/prompt-request.ts';
import type { Recording } from '../shared/recording.ts';
import type { ReleaseNote } from '../shared/release-note.ts';
import type { Result } from '../shared/result.ts';
import type { AdminRequest, BridgeOperation } from '../shared/server-requests.ts';
import type {
  Credentials,
  ServerCheck,
  ServerSwitch,
  SessionState,
  SignInResult,
  SignInScreen,
  SignOutResult,
} from '../shared/session-state.ts';
import type { ProvisionedSkill, SkillFolderRow, SkillRow } from '../shared/skill-row.ts';
import type { StateNotice } from '../shared/state-notice.ts';
import type { TablesWait } from '../shared/tables-wait.ts';
import type { TaskBoard, TaskCommand, TaskNotice, TaskView } from '../shared/task-board.ts';
import type { ThemeChoice } from '../shared/theme.ts';
import type {
  ThreadEdit,
  ThreadEditOutcome,
  ThreadEdits,
  ThreadListPage,
  ThreadRefused,
  ThreadSynced,
} from '../shared/thread-list.ts';
import type { UnsentNote, UnsentText } from '../shared/unsent-text.ts';
import type { UpdateOutcome, UpdateState } from '../shared/update-state.ts';

/**
 * Describes a channel on which the page asks. It serves only as the type behind the optional
 * `carries` of Channel, so it checks nothing at run time. A request is the right kind wherever the
 * caller must learn the outcome, even a single bit of it: chatNoteUnsentText and chatKeepRecording
 * are requests and not sends because a false answer means that the text or the piece must be told
 * again.
 */
interface Request<Argument, Answer> {
  /**
   * KeysOf selects by this literal. The remaining fields could not tell the kinds apart: a Request
   * has the `argument` of a Send and an `answer` besides, so by structure it would pass for a Send
   * as well.
   */
  readonly kind: 'request';
  /**
   * A request carries one value, so several travel as a record, such as { name, text } for
   * adminSavePreset. `void` marks a request without an argument, which the bridge may bind without
   * a coercion. A union with `undefined`, as in filesList, makes the argument optional for the
   * caller, whereas one with `null`, as in browserRecentSites, must still be passed explicitly.
   */
  readonly argument: Argument;
  /**
   * The promise returned by the bridge's method resolves to this. With `void`, as in
   * authCancelBrowserSignIn, there is still a promise to wait for, only no value in it. A `null`
   * in the type is an answer of its own that callers have to handle: blenderChooseExecutable may
   * give null in place of a BlenderSwitch.
   */
  readonly answer: Answer;
}

/**
 * Describes a channel on which the page speaks without waiting. The bridge's method for it returns
 * nothing rather than a promise, so the caller can't tell from it whether the message was dealt
 * with. Turning such an entry into a request moves its key from SendKey to RequestKey, and the
 * bridge's `send` then no longer accepts it, so both places have to change together.
 */
interface Send<Argument> {
  /**
   * Follows from the builder used in the table: updateTurns is written with send<number>, so it
   * gets this kind, and binding it with the bridge's `request` or `subscription` is a type error.
   */
  readonly kind: 'send';
  /**
   * Has the same name as the field in Request, which lets Argument serve both kinds with one
   * lookup; renaming it in only one of them would break that. In the bridge a send has no form
   * without a coercion, so even a `void` argument would need one.
   */
  readonly argument: Argument;
}

/**
 * Describes a channel on which the main process speaks first. The bridge's method for it takes a
 * listener instead of an argument. Since a push comes unasked, a page that needs the present state
 * at once has to ask for it: the table pairs updateChanged with the request updateState, and
 * authStateChanged with authState, and the two of a pair carry the same type, which should be
 * changed in both.
 */
interface Push<Payload> {
  /**
   * Keeps these keys out of the bridge's `request` and `send`, where a channel that runs towards
   * the page would have neither an argument to type nor an answer to wait for.
   */
  readonly kind: 'push';
  /**
   * `void` stands for a push that carries nothing, as in chatEngineResumed: the event itself is
   * the news. The bridge's `signal` suits such a channel, since it calls the listener without an
   * argument, whereas `subscription` hands the payload over.
   */
  readonly payload: Payload;
}

/** A channel's name, which knows what the channel carries. */
type Channel<Kind> = string & { readonly carries?: Kind };

/** The page asks and awaits one answer. */
const request = <Argument, Answer>(name: string): Channel<Request<Argument, Answer>> => name;
/** The page tells, and nobody answers. */
const send = <Argument>(name: string): Channel<Send<Argument>> => name;
/** The main process tells the page of its window; dropped when there is none. */
const push = <Payload>(name: string): Channel<Push<Payload>> => name;

/**
 * Everything that passes between the main process and the interface page, and the only place that spells a channel's
 * name. Handlers and the bridge's methods are both typed by it.
 */
export const IPC_CHANNELS = {
  authLogin: request<Credentials, SignInResult>('orvanta:auth:login'),
  authSignInScreen: request<void, SignInScreen>('orvanta:auth:sign-in-screen'),
  authSignInWithBrowser: request<void, SignInResult>('orvanta:auth:sign-in-with-browser'),
  authCancelBrowserSignIn: request<void, void>('orvanta:auth:cancel-browser-sign-in'),
  authLogout: request<void, SignOutResult>('orvanta:auth:logout'),
  authState: request<void, SessionState>('orvanta:auth:state'),
  authSetServerAddress: request<string, ServerSwitch>('orvanta:auth:set-server-address'),
  authCheckServer: request<void, ServerCheck>('orvanta:auth:check-server'),
  authRecentServers: request<void, readonly string[]>('orvanta:auth:recent-servers'),
  authNotedEmail: request<void, string>('orvanta:auth:noted-email'),
  authNoteEmail: send<string>('orvanta:auth:note-email'),
  authStateChanged: push<SessionState>('orvanta:auth:state-changed'),

  apiRequest: request<BridgeOperation, BoxReply>('orvanta:api:request'),

  adminRequest: request<AdminRequest, BoxReply>('orvanta:admin:request'),
  adminSavePreset: request<{ readonly name: string; readonly text: string }, SaveOutcome>('orvanta:admin:save-preset'),

  chatEnsureEngine: request<void, PublicEngineState>('orvanta:chat:ensure-engine'),
  chatEngineState: request<void, PublicEngineState>('orvanta:chat:engine-state'),
  chatEngineStateChanged: push<PublicEngineState>('orvanta:chat:engine-state-changed'),
  chatStateNotice: push<StateNotice>('orvanta:chat:state-notice'),
  chatModels: request<void, ChatResult<readonly CatalogModel[]>>('orvanta:chat:models'),
  chatPickFolder: request<void, FolderPick>('orvanta:chat:pick-folder'),
  chatRevealPath: request<string, Result<null>>('orvanta:chat:reveal-path'),
  chatExistingFolders: request<readonly string[], readonly string[]>('orvanta:chat:existing-folders'),
  chatSetWorkingDirectory: request<WorkingDirectoryChange, ChatResult<WorkingDirectory>>(
    'orvanta:chat:set-working-directory',
  ),
  chatCreateSession: request<NewSession, ChatResult<CreatedSession>>('orvanta:chat:create-session'),
  chatAllowFolderRules: request<Pick<FolderConsentRequest, 'directory' | 'state'>, ChatResult<null>>(
    'orvanta:chat:allow-folder-rules',
  ),
  chatListSessions: request<void, ChatResult<readonly LocalSession[]>>('orvanta:chat:list-sessions'),
  chatLoadMessages: request<SessionRef | HistoryPieceRequest, HistoryPiece>('orvanta:chat:load-messages'),
  chatEarlierVariant: request<VariantRequest, ChatResult<NamedVariant | null>>('orvanta:chat:earlier-variant'),
  chatSavedPermissions: request<string, ChatResult<readonly SavedPermission[]>>('orvanta:chat:saved-permissions'),
  chatDeleteSavedPermission: request<string, ChatResult<null>>('orvanta:chat:delete-saved-permission'),
  chatUnsentTexts: request<void, ChatResult<Readonly<Record<string, UnsentText>>>>('orvanta:chat:unsent-texts'),
  /** False when the text isn't known that the note changes: it must be told anew. */
  chatNoteUnsentText: request<UnsentNote, boolean>('orvanta:chat:note-unsent-text'),
  chatPrompt: request<PromptRequest, ChatResult<null>>('orvanta:chat:prompt'),
  chatSetTitle: request<SessionRef & { readonly title: string }, ChatResult<null>>('orvanta:chat:set-title'),
  chatDeleteSession: request<SessionRef, ChatResult<null>>('orvanta:chat:delete-session'),
  chatDiscardTemporary: request<SessionRef, ChatResult<null>>('orvanta:chat:discard-temporary'),
  chatReplyPermission: request<PermissionReply, ChatResult<null>>('orvanta:chat:reply-permission'),
  /** Whether the person has agreed to a script that Blender could not take yet. */
  chatIsScriptKept: request<string, boolean>('orvanta:chat:is-script-kept'),
  chatReplyQuestion: request<QuestionReply, ChatResult<null>>('orvanta:chat:reply-question'),
  chatPendingQuestions: request<string, ChatResult<readonly unknown[]>>('orvanta:chat:pending-questions'),
  chatPendingPermissions: request<void, PendingRequests>('orvanta:chat:pending-permissions'),
  chatSessionStatus: request<SessionRef, ChatResult<'idle' | 'busy'>>('orvanta:chat:session-status'),
  chatTablesWaitStatus: request<string, TablesWait | null>('orvanta:chat:tables-wait-status'),
  chatReportActiveTurns: request<readonly string[], void>('orvanta:chat:report-active-turns'),
  chatPermissionShown: request<string, void>('orvanta:chat:permission-shown'),
  chatScheduledTasks: request<string, readonly TaskView[]>('orvanta:chat:scheduled-tasks'),
  chatTaskBoard: request<void, TaskBoard>('orvanta:chat:task-board'),
  chatScheduledTaskCommand: request<TaskCommand, Result<null>>('orvanta:chat:scheduled-task-command'),
  chatScheduledTasksChanged: push<void>('orvanta:chat:scheduled-tasks-changed'),
  chatTaskNotice: push<TaskNotice>('orvanta:chat:task-notice'),
  chatTaskOpen: push<void>('orvanta:chat:task-open'),
  chatTakeTaskOpen: request<void, string | null>('orvanta:chat:take-task-open'),
  chatWorkWithParts: request<string, void>('orvanta:chat:work-with-parts'),
  chatAbort: request<SessionRef, ChatResult<null>>('orvanta:chat:abort'),
  chatCompact: request<CompactionRequest, ChatResult<null>>('orvanta:chat:compact'),
  chatCompaction: request<string, CompactionState>('orvanta:chat:compaction'),
  chatContextBreakdown: request<string, ContextBreakdown | null>('orvanta:chat:context-breakdown'),
  chatContextBreakdownChanged: push<string>('orvanta:chat:context-breakdown-changed'),
  chatSkills: request<void, ChatResult<readonly ProvisionedSkill[]>>('orvanta:chat:skills'),
  chatSkillSettings: request<void, Result<readonly SkillRow[]>>('orvanta:chat:skill-settings'),
  chatSkillPlacements: request<void, Result<readonly SkillRow[]>>('orvanta:chat:skill-placements'),
  chatSkillBundle: request<string, Result<SkillBundleView>>('orvanta:chat:skill-bundle'),
  chatSkillBundleById: request<string, Result<SkillBundleView>>('orvanta:chat:skill-bundle-by-id'),
  chatSkillFolders: request<void, Result<readonly SkillFolderRow[]>>('orvanta:chat:skill-folders'),
  chatSetSkillEnabled: request<{ readonly id: string; readonly enabled: boolean }, Result<readonly SkillRow[]>>(
    'orvanta:chat:set-skill-enabled',
  ),
  chatSetSkillsEnabled: request<
    { readonly ids: readonly string[]; readonly enabled: boolean },
    Result<readonly SkillRow[]>
  >('orvanta:chat:set-skills-enabled'),
  chatApplySkills: request<void, Result<null>>('orvanta:chat:apply-skills'),
  chatDeviceId: request<void, string>('orvanta:chat:device-id'),
  chatListThreads: request<z.input<typeof threadListQuerySchema> | undefined, Result<ThreadListPage>>(
    'orvanta:chat:list-threads',
  ),
  chatRemoteMessages: request<string, ChatResult<ThreadMessagesView>>('orvanta:chat:remote-messages'),
  chatProbeThread: request<string, Result<ThreadView>>('orvanta:chat:probe-thread'),
  chatArtifactHead: request<string, Result<ArtifactView>>('orvanta:chat:artifact-head'),
  chatArtifactVersion: request<DashboardTarget, KeptAnswer<ArtifactVersionView>>('orvanta:chat:artifact-version'),
  chatArtifactVersions: request<string, Result<readonly ArtifactVersionSummary[]>>('orvanta:chat:artifact-versions'),
  chatArtifacts: request<number | null, KeptAnswer<readonly ArtifactSummary[]>>('orvanta:chat:artifacts'),
  chatArtifactSaved: push<void>('orvanta:chat:artifact-saved'),
  chatArtifactRecords: request<RecordsPageRequest, RecordsAnswer<ArtifactRecordsView>>('orvanta:chat:artifact-records'),
  chatArtifactRecipe: request<DashboardTarget & { readonly block: string }, Result<ArtifactRecipeView>>(
    'orvanta:chat:artifact-recipe',
  ),
  chatSaveArtifactRecords: request<RecordsExportRequest, RecordsSaveOutcome>('orvanta:chat:save-artifact-records'),
  chatPatchThread: request<ThreadEdit, Result<ThreadEditOutcome>>('orvanta:chat:patch-thread'),
  chatPatchThreads: request<ThreadBulkPatch, Result<ThreadEdits>>('orvanta:chat:patch-threads'),
  chatThreadGroups: request<void, Result<ThreadGroupListView>>('orvanta:chat:thread-groups'),
  chatCreateThreadGroup: request<ThreadGroupCreate, Result<ThreadGroupView>>('orvanta:chat:create-thread-group'),
  chatUpdateThreadGroup: request<{ readonly id: string; readonly patch: ThreadGroupUpdate }, Result<ThreadGroupView>>(
    'orvanta:chat:update-thread-group',
  ),
  chatReorderThreadGroups: request<ThreadGroupReorder, Result<ThreadGroupListView>>(
    'orvanta:chat:reorder-thread-groups',
  ),
  chatDeleteThreadGroup: request<string, Result<null>>('orvanta:chat:delete-thread-group'),
  chatSearchTranscripts: request<z.input<typeof transcriptSearchQuerySchema>, Result<TranscriptSearchView>>(
    'orvanta:chat:search-transcripts',
  ),
  chatThreadSynced: push<ThreadSynced>('orvanta:chat:thread-synced'),
  chatThreadRefused: push<ThreadRefused>('orvanta:chat:thread-refused'),
  chatForkThread: request<ThreadFork, ChatResult<CreatedSession>>('orvanta:chat:fork-thread'),
  chatForkSession: request<SessionFork, ChatResult<Omit<CreatedSession, 'title'>>>('orvanta:chat:fork-session'),
  /** False when the piece isn't kept: it must be told again. */
  chatKeepRecording: request<KeptRecording, boolean>('orvanta:chat:keep-recording'),
  chatKeptRecordings: request<void, ChatResult<readonly KeptRecording[]>>('orvanta:chat:kept-recordings'),
  chatForgetRecording: request<string, void>('orvanta:chat:forget-recording'),
  chatTranscribe: request<Recording, ChatResult<{ readonly text: string }>>('orvanta:chat:transcribe'),
  chatCanTranscribe: request<void, ChatResult<boolean>>('orvanta:chat:can-transcribe'),
  chatConvertibleDocuments: request<void, ChatResult<readonly string[]>>('orvanta:chat:convertible-documents'),
  chatReadDocument: request<DocumentRequest, ChatResult<DocumentText>>('orvanta:chat:read-document'),
  /** Null when the server doesn't hold the file any more. */
  chatReadStoredDocument: request<StoredDocument, ChatResult<DocumentText | null>>('orvanta:chat:read-stored-document'),
  chatCancelDocument: request<string, void>('orvanta:chat:cancel-document'),
  chatStoreDocument: request<DocumentRequest, ChatResult<{ readonly fileId: string }>>('orvanta:chat:store-document'),
  chatFilePreparation: request<FilePreparationRequest, ChatResult<PreparedFile>>('orvanta:chat:file-preparation'),
  chatSaveMarkdown: request<{ readonly title: string; readonly markdown: string }, SaveOutcome>(
    'orvanta:chat:save-markdown',
  ),
  chatSavePicturePdf: request<PicturePdfRequest, SaveOutcome>('orvanta:chat:save-picture-pdf'),
  chatPicturePdfBegun: push<string>('orvanta:chat:picture-pdf-begun'),
  chatStopPicturePdf: request<string, void>('orvanta:chat:stop-picture-pdf'),
  chatSaveImage: request<{ readonly filename: string; readonly dataUrl: string }, SaveOutcome>(
    'orvanta:chat:save-image',
  ),
  chatSaveDashboardHtml: request<DashboardPageExport, DashboardPageSaveOutcome>('orvanta:chat:save-dashboard-html'),
  chatEngineEvent: push<RelayedEvent>('orvanta:chat:engine-event'),
  chatEngineResumed: push<void>('orvanta:chat:engine-resumed'),

  filesList: request<LibraryListQuery | undefined, Result<readonly LibraryFile[]>>('orvanta:files:list'),
  filesUsage: request<string, Result<FileUsage>>('orvanta:files:usage'),
  filesSave: request<string, Result<LibraryFile>>('orvanta:files:save'),
  filesDelete: request<{ readonly fileId: string; readonly mode: FileDeleteMode }, Result<FileDeleted>>(
    'orvanta:files:delete',
  ),
  filesRestore: request<string, Result<LibraryFile>>('orvanta:files:restore'),
  filesReplace: request<string, Result<FileReplaced>>('orvanta:files:replace'),
  filesLinked: push<string>('orvanta:files:linked'),
  filesContent: request<string, Result<Uint8Array, 'not_found' | 'unreachable'>>('orvanta:files:content'),
  filesOpen: request<string, OpenedFile>('orvanta:files:open'),
  filesReveal: request<string, OpenedFile>('orvanta:files:reveal'),
  filesUnlink: request<{ readonly fileId: string; readonly threadId: string }, Result<null>>('orvanta:files:unlink'),

  connectorConnect: request<string, ConnectionStart>('orvanta:connectors:connect'),
  connectorDisconnect: request<string, ConnectionDrop>('orvanta:connectors:disconnect'),
  connectorSubmitKey: request<ConnectorKeys, KeySubmission>('orvanta:connectors:submit-key'),

  appInfo: request<void, ApplicationInfo>('orvanta:app:info'),
  appReleaseHistory: request<void, readonly ReleaseNote[]>('orvanta:app:release-history'),
  appLastSeenRelease: request<void, Result<string | null>>('orvanta:app:last-seen-release'),
  appMarkReleasesSeen: request<void, void>('orvanta:app:mark-releases-seen'),
  appTheme: request<void, ThemeChoice>('orvanta:app:theme'),
  appSetTheme: request<ThemeChoice, ThemeChoice>('orvanta:app:set-theme'),
  appThemeChanged: push<ThemeChoice>('orvanta:app:theme-changed'),

  updateState: request<void, UpdateState>('orvanta:update:state'),
  updateApply: request<void, UpdateOutcome>('orvanta:update:apply'),
  updateApplyWhenIdle: request<void, void>('orvanta:update:apply-when-idle'),
  updateTurns: send<number>('orvanta:update:turns'),
  updateChanged: push<UpdateState>('orvanta:update:changed'),

  logRecord: send<InterfaceLogRecord>('orvanta:log:record'),

  bugReportSubmit: request<BugReportSubmission, BugReportOutcome>('orvanta:bug-report:submit'),
  bugReportSave: request<void, SaveOutcome>('orvanta:bug-report:save'),

  wordStatus: request<void, OfficeAddinStatus>('orvanta:word:status'),
  wordSetEnabled: request<boolean, Result<OfficeAddinStatus>>('orvanta:word:set-enabled'),

  officeStatus: request<OfficeApplication, OfficeAddinStatus>('orvanta:office:status'),
  officeSetEnabled: request<
    { readonly application: OfficeApplication; readonly enabled: boolean },
    Result<OfficeAddinStatus>
  >('orvanta:office:set-enabled'),
  officeGoToCell: request<CellLink, Result<null>>('orvanta:office:go-to-cell'),

  blenderStatus: request<void, BlenderStatus>('orvanta:blender:status'),
  blenderSetEnabled: request<boolean, BlenderSwitch>('orvanta:blender:set-enabled'),
  blenderRecheck: request<void, BlenderStatus>('orvanta:blender:recheck'),
  blenderChooseExecutable: request<void, BlenderSwitch | null>('orvanta:blender:choose-executable'),

  browserOpen: request<
    { readonly sessionID: string; readonly url: string; readonly tabId?: string | undefined },
    Result<BrowserThread>
  >('orvanta:browser:open'),
  browserPlace: request<{ readonly sessionID: string | null; readonly bounds: Bounds | null }, null>(
    'orvanta:browser:place',
  ),
  browserNewTab: request<string, Result<BrowserThread>>('orvanta:browser:new-tab'),
  browserReopenClosed: request<string, Result<BrowserThread>>('orvanta:browser:reopen-closed'),
  browserOpenPresetSites: request<
    { readonly sessionID: string; readonly sites: readonly string[] },
    Result<BrowserThread>
  >('orvanta:browser:open-preset-sites'),
  browserSelect: request<TabRef, BrowserThread>('orvanta:browser:select'),
  browserClose: request<TabRef, BrowserThread>('orvanta:browser:close'),
  /** Null while nobody knows whose tabs they are; they are pushed once that is known. */
  browserThread: request<string, BrowserThread | null>('orvanta:browser:thread'),
  browserThreadChanged: push<{ readonly sessionID: string; readonly thread: BrowserThread }>(
    'orvanta:browser:thread-changed',
  ),
  browserInput: request<TabRef & { readonly inputs: readonly WebInput[] }, null>('orvanta:browser:input'),
  /** Pastes where the keyboard is: a page may read the clipboard in no other way. */
  browserPaste: request<void, null>('orvanta:browser:paste'),
  browserView: push<{ readonly tabId: string; readonly news: WebViewNews }>('orvanta:browser:view'),
  browserSnapshot: request<string, PageSnapshot | null>('orvanta:browser:snapshot'),
  browserReads: request<void, BrowserReadsSnapshot>('orvanta:browser:reads'),
  browserReadsChanged: push<BrowserReadsSnapshot>('orvanta:browser:reads-changed'),
  browserAllowSite: request<{ readonly sessionID: string; readonly site: string }, null>('orvanta:browser:allow-site'),
  browserNavigate: request<TabRef & { readonly action: NavigateAction }, null>('orvanta:browser:navigate'),
  browserOpenOutside: request<TabRef, null>('orvanta:browser:open-outside'),
  browserRecentSites: request<string | null, readonly RecentSite[]>('orvanta:browser:recent-sites'),
  browserShortcut: push<BrowserShortcut>('orvanta:browser:shortcut'),
  browserTrustCertificate: request<TabRef, null>('orvanta:browser:trust-certificate'),
  browserOpenLinkOutside: request<string, null>('orvanta:browser:open-link-outside'),
  browserSignOutOfSites: request<void, Result<null>>('orvanta:browser:sign-out-of-sites'),
  browserAgentSites: request<void, Result<readonly string[]>>('orvanta:browser:agent-sites'),
  browserAgentSitesChanged: push<readonly string[]>('orvanta:browser:agent-sites-changed'),
  browserAllowAgentSite: request<string, Result<null>>('orvanta:browser:allow-agent-site'),
  browserForgetAgentSite: request<string, Result<null>>('orvanta:browser:forget-agent-site'),
  browserAgentOpened: push<string>('orvanta:browser:agent-opened'),
  browserAgentMode: request<{ readonly sessionID: string; readonly mode: AgentMode }, null>(
    'orvanta:browser:agent-mode',
  ),

  spiritFrame: request<void, CursorFrame | null>('orvanta:spirit:frame'),
  spiritCross: request<Point, Point | null>('orvanta:spirit:cross'),
  spiritArrive: push<Point>('orvanta:spirit:arrive'),

  menuPopup: send<{ readonly left: number; readonly bottom: number }>('orvanta:menu:popup'),
  menuCommand: push<MenuCommand>('orvanta:menu:command'),
};

/**
 * Undoes what the builders did: the entry's type is matched against Channel, and the kind is read
 * back out of `carries`. For authLogin this gives Request<Credentials, SignInResult>, for
 * authNoteEmail Send<string>. The property is optional and is never set, so reading it in running
 * code would give undefined. An entry that isn't a string doesn't match and yields `never`.
 */
type Carried<Name> = Name extends Channel<infer Kind> ? Kind : never;

/** What each channel carries. */
export type ChannelTypes = { readonly [Key in keyof typeof IPC_CHANNELS]: Carried<(typeof IPC_CHANNELS)[Key]> };

/**
 * These are the table's property names, such as 'authLogin', and not the names sent to the
 * transport, such as 'orvanta:auth:login'. They stay exact because IPC_CHANNELS has no type
 * annotation: declared as Record<string, string>, it would widen this union to `string` and lose
 * what the entries carry.
 */
export type ChannelKey = keyof ChannelTypes;

/**
 * Works in two steps. The mapped type first gives each key either itself or `never`, and the
 * lookup by ChannelKey then gathers the results into a union, from which `never` disappears. With
 * 'send', authNoteEmail maps to 'authNoteEmail' and authLogin to `never`, so only the first
 * remains. A kind that no entry has would give `never`, and a method builder that demands such a
 * key could not be called.
 */
type KeysOf<Kind> = { [Key in ChannelKey]: ChannelTypes[Key] extends { kind: Kind } ? Key : never }[ChannelKey];

/**
 * The bridge's `request` divides these once more by their argument. A key whose argument is
 * `void`, such as authState, may be bound by itself, and the method then ignores whatever it is
 * called with. Binding authLogin without a coercion is a type error, so a forgotten one shows at
 * compile time.
 */
export type RequestKey = KeysOf<'request'>;
/**
 * Comes out as authNoteEmail, updateTurns, logRecord and menuPopup. For none of them does the page
 * hear back, so a channel whose failure the page has to act on belongs among the requests.
 */
export type SendKey = KeysOf<'send'>;
/**
 * The builder in the table decides the membership, not the key's wording: chatTaskOpen is a push,
 * while chatTakeTaskOpen, close to it in name, is a request. Both `subscription` and `signal` of
 * the bridge accept these keys.
 */
export type PushKey = KeysOf<'push'>;

/**
 * Types the coercions and also signatures written by hand: Argument<'officeStatus'> is
 * OfficeApplication, and Argument<'connectorSubmitKey'>['values'] picks one field of
 * ConnectorKeys. For chatListThreads and chatSearchTranscripts it is the input type of a zod
 * schema, the shape before parsing, so fields with a default may still be absent. A push key is
 * refused by the constraint, because it has a payload instead.
 */
export type Argument<Key extends RequestKey | SendKey> = ChannelTypes[Key]['argument'];
/**
 * The bridge passes on what the transport resolves with and doesn't check it against this type, so
 * the type is true only as long as the handler keeps to it. Changing an entry's answer changes the
 * bridge's method with it, and callers that no longer fit fail to compile: once browserThread
 * admits null, a caller must rule null out before it reads the thread.
 */
export type Answer<Key extends RequestKey> = ChannelTypes[Key]['answer'];
/**
 * The bridge casts to this type after its `accepts` test, which lets everything through unless one
 * is given. filesLinked passes `isText`, so a number arriving there is dropped, while a listener
 * of updateChanged gets whatever was sent, typed as UpdateState. The compiler doesn't compare test
 * and type, since the test takes `unknown` and returns a plain boolean: when a payload's type
 * changes, its test must be changed by hand.
 */
export type Payload<Key extends PushKey> = ChannelTypes[Key]['payload'];
