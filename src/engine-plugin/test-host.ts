/*
 * Gives the plugin's tests a stand for both sides that a tool talks to: an engine client that
 * answers from a record of conversations, and a server that takes the calls to the application's
 * routes. What passes through is gathered in arrays that are returned at once and fill as the test
 * goes on, so they are to be read after the call under test. Each testHost call has its own arrays
 * and server.
 */
import { asJsonObject, type JsonObject } from '../contract/json-object.ts';
import { serve, type TestAnswer } from '../main/server/test-server.ts';
import type { ToolHost } from './calls/ask-application.ts';
import type { Conversation, EngineClient, PermissionRule } from './engine-conversations.ts';
import type { PermissionQuestion, ToolContext } from './engine-interface.ts';

export interface RouteRequest {
  /** The route's name and the secret that came with the call. */
  readonly route: string;
  readonly secret: unknown;
  readonly body: JsonObject;
}

export interface TestHostOptions {
  answer?(request: RouteRequest): TestAnswer;
  /** What the engine knows; "chat" is always there. */
  readonly conversations?: Readonly<Record<string, Conversation>>;
  /** Fails when the person refuses. */
  ask?(question: PermissionQuestion): Promise<void>;
}

/** An engine that makes a call in "chat", and the application's routes answering as the test says. */
export async function testHost({ answer, conversations = {}, ask }: TestHostOptions = {}) {
  const calls: RouteRequest[] = [];
  const { address } = await serve((request) => {
    // The method and the slash are cut off, so "POST /library" becomes "library". The header is
    // looked up in lower case and has to match secretHeader in the settings below.
    const call: RouteRequest = {
      route: request.line.replace(/^\w+ \//, ''),
      secret: request.headers['x-orvanta-token-secret'],
      body: request.body === '' ? {} : asJsonObject(JSON.parse(request.body)),
    };
    // Recorded before the test's answer is made, so a call is counted even when answer throws.
    calls.push(call);
    return answer?.(call) ?? { body: { output: 'done' } };
  });
  const to = (route: string) => `${address.origin}/${route}`;
  const written: { sessionID: string; permission: readonly PermissionRule[] }[] = [];
  // A test can replace "chat" by naming it in conversations, because the spread comes after the
  // default.
  const host: ToolHost = {
    client: testClient({ chat: {}, ...conversations }, written),
    settings: {
      secretHeader: 'x-orvanta-token-secret',
      secret: 'the secret',
      browserUrl: to('browser'),
      artifactUrl: to('artifact'),
      libraryUrl: to('library'),
      kernelUrl: to('kernel'),
      tasksUrl: to('tasks'),
      contextUrl: to('context'),
      skillsUrl: to('skills-policy'),
      actions: true,
      contract: {
        signalTool: 'report_signal',
        signalKinds: ['workaround'],
        readOnlyArgument: 'readOnly',
        cellTitleMaxChars: 200,
        cellMaxSeconds: 600,
      },
      tasks: { maxActive: 10, lifetimeDays: 7 },
    },
  };
  const questions: PermissionQuestion[] = [];
  const shown: JsonObject[] = [];
  const context: ToolContext = {
    sessionID: 'chat',
    messageID: 'message',
    directory: '/chats/one',
    abort: new AbortController().signal,
    // The question is noted before the test decides, so a refused one is in questions too.
    async ask(question) {
      questions.push(question);
      await ask?.(question);
    },
    metadata: (live) => shown.push(live.metadata),
  };
  return { host, context, calls, written, questions, shown };
}

/**
 * An unknown session gives an error with status 404. An update is only noted in written and leaves
 * conversations as they were, so a later get still returns the old rules.
 */
function testClient(
  conversations: Readonly<Record<string, Conversation>>,
  written: { sessionID: string; permission: readonly PermissionRule[] }[],
): EngineClient {
  return {
    session: {
      async get({ sessionID }) {
        const data = conversations[sessionID];
        return data ? { data, response: { status: 200 } } : { error: 'unknown', response: { status: 404 } };
      },
      async update({ sessionID, permission }) {
        written.push({ sessionID, permission });
        return { data: {}, response: { status: 200 } };
      },
      message: async () => ({
        data: { info: { modelID: 'a-model', parentID: 'question' } },
        response: { status: 200 },
      }),
    },
  };
}
