import type { Answer, Argument, RequestKey } from '../../bridge/channels.ts';
import type { PlantedPreset } from '../../contract/chat-metadata.ts';
import type { FileDeleteMode } from '../../contract/files.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import type {
  AgentMode,
  Bounds,
  BrowserThread,
  NavigateAction,
  PageSnapshot,
  RecentSite,
} from '../../shared/browser-thread.ts';
import type { ChatResult } from '../../shared/chat-result.ts';
import type { CreatedSession } from '../../shared/chat-session.ts';
import type { CursorFrame, Point } from '../../shared/cursor-frame.ts';
import type { DashboardTarget } from '../../shared/dashboard-requests.ts';
import type { CellLink, OfficeAddinStatus, OfficeApplication } from '../../shared/local-applications.ts';
import type { Result } from '../../shared/result.ts';
import type { AccountSeat, SeatedBlock } from '../account/account-seat.ts';
import type { AccountPaths } from '../data-folder/account-paths.ts';
import type { ServerLink } from '../server/connection/server-link.ts';

/** An operation that takes a channel's argument and gives its answer. */
type Operation<Key extends RequestKey> = (argument: Argument<Key>) => Answer<Key> | Promise<Answer<Key>>;

/** The services of the signed-in account that the window's requests reach, by the operations that they call. */
export interface AccountServices {
  readonly chat: {
    readonly ensureEngine: Operation<'chatEnsureEngine'>;
    readonly engineState: Operation<'chatEngineState'>;
    readonly models: Operation<'chatModels'>;
    readonly skills: Operation<'chatSkills'>;
    createSession(
      workingDirectory: string | null,
      temporary: boolean,
      preset: PlantedPreset | null,
    ): Promise<ChatResult<CreatedSession>>;
    readonly setWorkingDirectory: Operation<'chatSetWorkingDirectory'>;
    readonly allowFolderRules: Operation<'chatAllowFolderRules'>;
    readonly listSessions: Operation<'chatListSessions'>;
    readonly loadMessages: Operation<'chatLoadMessages'>;
    readonly remoteMessages: Operation<'chatRemoteMessages'>;
    readonly prompt: Operation<'chatPrompt'>;
    readonly abort: Operation<'chatAbort'>;
    readonly revert: Operation<'chatRevert'>;
    readonly compact: Operation<'chatCompact'>;
    readonly compaction: Operation<'chatCompaction'>;
    readonly setTitle: Operation<'chatSetTitle'>;
    readonly deleteSession: Operation<'chatDeleteSession'>;
    /** Without a session: every temporary chat. False when one could not be removed. */
    discardTemporary(session?: Argument<'chatDiscardTemporary'>): Promise<boolean>;
    readonly forkThread: Operation<'chatForkThread'>;
    readonly forkSession: Operation<'chatForkSession'>;
    readonly sessionStatus: Operation<'chatSessionStatus'>;
    readonly reportActiveTurns: Operation<'chatReportActiveTurns'>;
    readonly tablesWaitStatus: Operation<'chatTablesWaitStatus'>;
    readonly workWithParts: Operation<'chatWorkWithParts'>;
    readonly replyPermission: Operation<'chatReplyPermission'>;
    readonly replyQuestion: Operation<'chatReplyQuestion'>;
    readonly pendingQuestions: Operation<'chatPendingQuestions'>;
    readonly savedPermissions: Operation<'chatSavedPermissions'>;
    readonly deleteSavedPermission: Operation<'chatDeleteSavedPermission'>;
    readonly convertibleDocuments: Operation<'chatConvertibleDocuments'>;
    readonly readDocument: Operation<'chatReadDocument'>;
    readonly storeDocument: Operation<'chatStoreDocument'>;
    readonly filePreparation: Operation<'chatFilePreparation'>;
    readonly cancelDocument: Operation<'chatCancelDocument'>;
    readonly canTranscribe: Operation<'chatCanTranscribe'>;
    readonly transcribe: Operation<'chatTranscribe'>;
  };
  readonly tasks: {
    readonly list: Operation<'chatScheduledTasks'>;
    readonly board: Operation<'chatTaskBoard'>;
    readonly command: Operation<'chatScheduledTaskCommand'>;
    readonly permissionShown: Operation<'chatPermissionShown'>;
  };
  readonly contextBreakdowns: { readonly read: Operation<'chatContextBreakdown'> };
  readonly threads: {
    readonly listThreads: Operation<'chatListThreads'>;
    readonly probeThread: Operation<'chatProbeThread'>;
    readonly patchThread: Operation<'chatPatchThread'>;
    readonly patchThreads: Operation<'chatPatchThreads'>;
    readonly groups: Operation<'chatThreadGroups'>;
    readonly createGroup: Operation<'chatCreateThreadGroup'>;
    readonly updateGroup: Operation<'chatUpdateThreadGroup'>;
    readonly reorderGroups: Operation<'chatReorderThreadGroups'>;
    readonly deleteGroup: Operation<'chatDeleteThreadGroup'>;
    readonly searchTranscripts: Operation<'chatSearchTranscripts'>;
  };
  readonly skills: {
    readonly list: Operation<'chatSkillSettings'>;
    readonly placements: Operation<'chatSkillPlacements'>;
    readonly bundleOf: Operation<'chatSkillBundle'>;
    readonly bundleById: Operation<'chatSkillBundleById'>;
    readonly folders: Operation<'chatSkillFolders'>;
    readonly setEnabled: Operation<'chatSetSkillEnabled'>;
    readonly setManyEnabled: Operation<'chatSetSkillsEnabled'>;
    readonly apply: Operation<'chatApplySkills'>;
  };
  readonly artifacts: {
    readonly head: Operation<'chatArtifactHead'>;
    version(artifactId: string, version: number): Promise<Answer<'chatArtifactVersion'>>;
    readonly versions: Operation<'chatArtifactVersions'>;
    list(limit?: number): Promise<Answer<'chatArtifacts'>>;
    readonly records: Operation<'chatArtifactRecords'>;
    recipe(target: DashboardTarget, block: string): Promise<Answer<'chatArtifactRecipe'>>;
  };
  readonly files: {
    readonly list: Operation<'filesList'>;
    readonly usage: Operation<'filesUsage'>;
    readonly save: Operation<'filesSave'>;
    remove(fileId: string, mode: FileDeleteMode): Promise<Answer<'filesDelete'>>;
    readonly restore: Operation<'filesRestore'>;
    unlink(fileId: string, threadId: string): Promise<Answer<'filesUnlink'>>;
    content(fileId: string): Promise<Result<{ readonly name: string; readonly bytes: Uint8Array }>>;
    /** Sends bytes to a path of the server. */
    postBytes(
      path: string,
      bytes: Uint8Array,
      headers: Readonly<Record<string, string>>,
      timeoutMs: number,
    ): Promise<BoxReply>;
  };
  /** On which sites the agent may type, chat by chat. */
  readonly browserReads: {
    readonly snapshot: Operation<'browserReads'>;
    allowSite(sessionID: string, site: string): void;
    forget(sessionID: string): void;
    /** A copied chat knows what its source knew. */
    inherit(sourceID: string, forkID: string, sourceHasRead: boolean): void;
  };
  /** What concerns the account as a whole. */
  readonly account: {
    readonly pendingPermissions: Operation<'chatPendingPermissions'>;
    /** Looks whether the server answers and what it offers the person now. */
    lookAtBoxState(): Promise<void>;
  };
}

/** A service that the account lacks counts as an unknown account. */
export type OfferedServices = { readonly [Service in keyof AccountServices]?: Partial<AccountServices[Service]> };

/** The seated account as handlers know it. */
export type SeatedAccount = SeatedBlock & OfferedServices & { readonly paths: AccountPaths };

/** The browser built into each chat. Operations fail with `BrowserUnavailable` and `TabLimitReached`. */
export interface BrowserTabs {
  open(
    sessionID: string,
    address: string,
    options: { readonly tabId?: string; readonly ifUnresolved?: string },
  ): Promise<BrowserThread>;
  newTab(sessionID: string): Promise<BrowserThread>;
  reopenClosed(sessionID: string): Promise<BrowserThread>;
  openPresetSites(sessionID: string, sites: readonly string[]): Promise<BrowserThread>;
  select(sessionID: string, tabId: string): Promise<BrowserThread>;
  closeTab(sessionID: string, tabId: string): Promise<BrowserThread>;
  thread(sessionID: string): Promise<BrowserThread>;
  /** Which chat the panel shows, and where the panel is. */
  place(sessionID: string | null, bounds: Bounds | null): void;
  snapshot(sessionID: string): Promise<PageSnapshot | null>;
  navigate(sessionID: string, tabId: string, action: NavigateAction): Promise<void>;
  trustCertificate(sessionID: string, tabId: string): Promise<void>;
  outsideAddress(sessionID: string, tabId: string): string | null;
  /** Sites of the other chats; of every chat without one. */
  recentSites(sessionID: string | null): Promise<readonly RecentSite[]>;
  setAgentMode(sessionID: string, mode: AgentMode): void;
  turnStarted(sessionID: string): void;
  turnEnded(sessionID: string, how?: 'end' | 'stop'): void;
  closeThread(sessionID: string): Promise<void>;
  closeAll(): Promise<void>;
  signOutOfSites(): Promise<void>;
  /** The account may be known now. */
  retryAccount(): void;
}

/** Hands the agent's cursor over between the window and a page of the browser. */
export interface SpiritBorder {
  frame(): CursorFrame | null;
  intoPage(point: unknown): Promise<Point | null>;
}

/** On which sites the signed-in person lets the agent act. */
export interface AgentSites {
  readonly opened: boolean;
  open(file: string): void;
  close(): void;
  list(): readonly string[];
  allow(site: string): boolean;
  forget(site: string): boolean;
}

/** Documents that are open in the person's own programs. */
export interface HubRegistry {
  goToCell(link: CellLink): Promise<Result<null>>;
}

export interface OfficeAddin {
  status(): Promise<OfficeAddinStatus>;
  setEnabled(enabled: boolean): Promise<OfficeAddinStatus>;
  /** Registers an enabled add-in anew for this version of the program. */
  refresh(): Promise<void>;
}

export type OfficeAddins = Readonly<Record<'word' | OfficeApplication, OfficeAddin>>;

export interface BlenderApp {
  enabled(): boolean;
  readonly status: Operation<'blenderStatus'>;
  readonly setEnabled: Operation<'blenderSetEnabled'>;
  readonly recheck: Operation<'blenderRecheck'>;
  chooseExecutable(path: string): Promise<Answer<'blenderSetEnabled'>>;
}

/** Blender scripts that the person has approved. */
export interface ScriptApprovals {
  grant(script: string): void;
  revoke(script: string): void;
}

export interface DashboardExports {
  saveRecordsXlsx(request: unknown, artifacts: SeatedAccount['artifacts']): Promise<Answer<'chatSaveArtifactRecords'>>;
  savePicturePdf(request: unknown): Promise<Answer<'chatSavePicturePdf'>>;
  saveDashboardHtml(request: unknown): Promise<Answer<'chatSaveDashboardHtml'>>;
}

/** What the shell asks of the rest of the main process. What isn't there yet, or never will be on this system, is null. */
export interface Neighbours {
  readonly serverLink: ServerLink | null;
  readonly accounts: Pick<AccountSeat<SeatedAccount>, 'ready' | 'current' | 'active' | 'release'>;
  readonly browserTabs: BrowserTabs | null;
  readonly spiritBorder: SpiritBorder | null;
  readonly agentSites: AgentSites | null;
  readonly hubRegistry: HubRegistry | null;
  readonly officeAddins: OfficeAddins | null;
  readonly blender: BlenderApp | null;
  readonly scriptApprovals: ScriptApprovals | null;
  readonly exports: DashboardExports | null;
}
