/*
 * Holds the table by which checkedHandlers judges chat payloads: for a channel, the schema that
 * its payload must pass and the answer when it doesn't. The handler receives what the schema puts
 * out, not what the page sent, so coercion, defaults and filtering done here are what the services
 * see. Rows differ in strictness: some turn the payload into text, chatReportActiveTurns drops the
 * entries that aren't strings, and others refuse a wrong type. A refusal is the usual answer, but
 * channels that answer with a plain value fall back to null, undefined, 'idle' or an empty list.
 */
import { z } from 'zod';
import type { Answer, Argument, RequestKey } from '../../bridge/channels.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import {
  compactionRequestSchema,
  engineIdSchema,
  newSessionSchema,
  sessionForkSchema,
  sessionRefSchema,
  threadForkSchema,
  workingDirectoryChangeSchema,
} from '../../shared/chat-session.ts';
import { recordingSchema } from '../../shared/document-reading.ts';
import { permissionReplySchema, questionReplySchema } from '../../shared/permission-reply.ts';
import { promptRequestSchema } from '../../shared/prompt-request.ts';
import { refusal, success } from '../../shared/result.ts';
import { TASK_COMMANDS } from '../../shared/scheduled-task.ts';
import {
  artifactListLimitSchema,
  dashboardTargetSchema,
  recipeRequestSchema,
  recordsPageRequestSchema,
} from './chat-dashboard-requests.ts';

/**
 * The request keys that begin with "chat". A new channel with that prefix joins the type by
 * itself, and since the table's keys are optional, the compiler won't ask for a row.
 */
export type ChatKey = Extract<RequestKey, `chat${string}`>;

/** What a channel takes, and what the page hears when it sends anything else. */
export interface ChatRequest<Key extends ChatKey> {
  /**
   * The schema's output must fit the argument of the channel's handler, so a change in the
   * bridge's types shows up here at compile time.
   */
  readonly takes: z.ZodType<Argument<Key>>;
  /**
   * Returned as an ordinary answer, not thrown, so it has to be of the type that the page expects
   * from this channel.
   */
  readonly otherwise: Answer<Key>;
}

/** Whatever the page sends is taken for a text. */
const anyText = z.coerce.string();
/** The same for these members of a record; an absent one is the empty text. */
const withTexts = <Schema extends z.ZodType>(names: readonly string[], schema: Schema) =>
  z.preprocess((payload) => {
    // Runs before the schema, which therefore sees text under each of the given names, whatever
    // type the page sent.
    const record = asJsonObject(payload);
    // The names are spread last, so their texts replace the raw members while the other members
    // stay as they were. With the names sessionID and directory, { sessionID: 7 } becomes {
    // sessionID: '7', directory: '' }. Null and undefined both turn into the empty text, but 0 and
    // false are kept as '0' and 'false'.
    return { ...record, ...Object.fromEntries(names.map((name) => [name, String(record[name] ?? '')])) };
  }, schema);

/**
 * One object serves several rows, so whoever receives it must not change it.
 */
const INVALID_CHAT = refusal('Invalid chat');
const INVALID_SKILL_CHOICE = refusal('Invalid skill choice');
/**
 * The same code that the page gets for a dashboard that isn't there, so a malformed request needs
 * no case of its own.
 */
const NO_DASHBOARD = refusal('not_found');

/** The channels that aren't here take nothing, or their services check what they are given and answer in words of their own. */
export const CHAT_REQUESTS: { readonly [Key in ChatKey]?: ChatRequest<Key> } = {
  chatCreateSession: { takes: z.preprocess(asJsonObject, newSessionSchema), otherwise: INVALID_CHAT },
  chatSetWorkingDirectory: {
    takes: withTexts(['sessionID', 'directory'], workingDirectoryChangeSchema),
    otherwise: INVALID_CHAT,
  },
  chatAllowFolderRules: {
    takes: withTexts(['directory', 'state'], z.object({ directory: z.string(), state: z.string() })),
    otherwise: refusal('Invalid consent'),
  },
  chatLoadMessages: { takes: sessionRefSchema, otherwise: INVALID_CHAT },
  chatRemoteMessages: { takes: anyText, otherwise: INVALID_CHAT },
  chatSetTitle: { takes: sessionRefSchema.extend({ title: z.string() }), otherwise: refusal('Invalid title') },
  chatDeleteSession: { takes: sessionRefSchema, otherwise: INVALID_CHAT },
  // There is nothing to discard where no chat is named.
  chatDiscardTemporary: { takes: withTexts(['sessionID', 'directory'], sessionRefSchema), otherwise: success(null) },
  chatForkThread: { takes: threadForkSchema, otherwise: refusal('Invalid fork') },
  chatForkSession: { takes: sessionForkSchema, otherwise: refusal('Invalid fork') },

  chatPrompt: { takes: promptRequestSchema, otherwise: refusal('Invalid prompt') },
  chatAbort: { takes: sessionRefSchema, otherwise: INVALID_CHAT },
  chatRevert: { takes: sessionRefSchema.extend({ messageID: z.string() }), otherwise: refusal('Invalid message') },
  chatSessionStatus: { takes: sessionRefSchema, otherwise: INVALID_CHAT },
  chatReportActiveTurns: {
    takes: z.array(z.unknown()).transform((ids) => ids.filter((id) => typeof id === 'string')),
    otherwise: undefined,
  },
  chatTablesWaitStatus: { takes: z.string(), otherwise: null },
  chatWorkWithParts: { takes: z.string(), otherwise: undefined },
  chatCompact: { takes: compactionRequestSchema, otherwise: refusal('Invalid compaction') },
  chatCompaction: { takes: z.string(), otherwise: 'idle' },
  chatContextBreakdown: { takes: z.string(), otherwise: null },

  chatReplyPermission: { takes: permissionReplySchema, otherwise: refusal('Invalid permission reply') },
  chatSavedPermissions: { takes: anyText, otherwise: refusal('Invalid project') },
  chatDeleteSavedPermission: { takes: anyText.pipe(engineIdSchema), otherwise: refusal('Invalid saved permission') },
  chatReplyQuestion: { takes: questionReplySchema, otherwise: refusal('Invalid question reply') },
  chatPendingQuestions: { takes: anyText, otherwise: refusal('Invalid folder') },

  chatScheduledTasks: { takes: z.string(), otherwise: [] },
  chatScheduledTaskCommand: {
    takes: z.object({ sessionID: z.string(), id: z.string(), command: z.enum(TASK_COMMANDS) }),
    otherwise: refusal('Invalid task command'),
  },
  chatPermissionShown: { takes: z.string().min(1), otherwise: undefined },

  chatSkillBundle: { takes: anyText, otherwise: refusal('Invalid skill') },
  chatSkillBundleById: { takes: anyText, otherwise: refusal('Invalid skill') },
  chatSetSkillEnabled: { takes: z.object({ id: z.string(), enabled: z.boolean() }), otherwise: INVALID_SKILL_CHOICE },
  chatSetSkillsEnabled: {
    takes: z.object({ ids: z.array(z.string()), enabled: z.boolean() }),
    otherwise: INVALID_SKILL_CHOICE,
  },

  chatArtifactHead: { takes: anyText, otherwise: NO_DASHBOARD },
  chatArtifactVersion: { takes: dashboardTargetSchema, otherwise: NO_DASHBOARD },
  chatArtifactVersions: { takes: anyText, otherwise: NO_DASHBOARD },
  chatArtifacts: { takes: artifactListLimitSchema, otherwise: NO_DASHBOARD },
  chatArtifactRecords: { takes: recordsPageRequestSchema, otherwise: refusal('refused') },
  chatArtifactRecipe: { takes: recipeRequestSchema, otherwise: NO_DASHBOARD },

  chatTranscribe: { takes: recordingSchema, otherwise: refusal('Запись не удалось прочитать.') },
};
