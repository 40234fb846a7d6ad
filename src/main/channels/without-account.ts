/*
 * Gives channels their reply when no real one can be had. A request key is looked up in a table of
 * ready answers first. A key outside it either throws or gets a refusal that carries the reason.
 * The case of no seated account only picks the wording, by whether the person is signed in, and
 * then takes the same path.
 */
import type { Answer, RequestKey } from '../../bridge/channels.ts';
import { NO_BROWSER_READS } from '../../shared/browser-thread.ts';
import type { PublicEngineState } from '../../shared/engine-state.ts';
import { refusal } from '../../shared/result.ts';

const UNREACHABLE = refusal('unreachable');
const ENGINE_IDLE: PublicEngineState = { status: 'idle', reason: 'catalog-unavailable' };
const SAVING_FAILED = { state: 'failed' } as const;
/**
 * Stored under its key all the same, so the lookup by key still finds it.
 */
const NOTHING = undefined;

/**
 * The reason passed in is dropped for these keys: the page gets the fixed value, whatever went
 * wrong.
 */
const ANSWERS: { readonly [Key in RequestKey]?: Answer<Key> } = {
  chatArtifactHead: UNREACHABLE,
  chatArtifactVersion: UNREACHABLE,
  chatArtifactVersions: UNREACHABLE,
  chatArtifacts: UNREACHABLE,
  chatArtifactRecords: UNREACHABLE,
  chatArtifactRecipe: UNREACHABLE,

  filesList: UNREACHABLE,
  filesUsage: UNREACHABLE,
  filesSave: UNREACHABLE,
  filesDelete: UNREACHABLE,
  filesRestore: UNREACHABLE,
  filesReplace: UNREACHABLE,
  filesOpen: UNREACHABLE,
  filesReveal: UNREACHABLE,
  filesUnlink: UNREACHABLE,

  chatSaveArtifactRecords: SAVING_FAILED,
  chatSavePicturePdf: SAVING_FAILED,
  chatSaveDashboardHtml: SAVING_FAILED,
  chatEnsureEngine: ENGINE_IDLE,
  chatEngineState: ENGINE_IDLE,
  browserReads: NO_BROWSER_READS,

  chatCancelDocument: NOTHING,
  appMarkReleasesSeen: NOTHING,
  chatPermissionShown: NOTHING,
  browserAllowSite: null,

  chatTablesWaitStatus: null,
  chatContextBreakdown: null,
  chatCompaction: 'idle',
};

/** The page takes their answers for lists: it keeps the one it has when the request fails. */
const WITHOUT_REFUSALS: readonly RequestKey[] = ['chatScheduledTasks', 'chatTaskBoard'];

/** What a channel answers while no account is seated. */
export function withoutAccount(key: RequestKey, signedIn: boolean): unknown {
  return withoutResult(
    key,
    signedIn ? 'Нет связи с сервером Orvanta. Попробуйте ещё раз чуть позже.' : 'Войдите в Orvanta, чтобы продолжить.',
  );
}

/** What a channel answers when nothing came of the request. */
export function withoutResult(key: RequestKey, reason: string): unknown {
  // Tested by key and not by value, since undefined and null are answers here: chatCancelDocument
  // gives undefined, where a test of the value would let it fall through to a refusal.
  if (key in ANSWERS) return ANSWERS[key];
  if (WITHOUT_REFUSALS.includes(key)) throw new Error(reason);
  return refusal(reason);
}
