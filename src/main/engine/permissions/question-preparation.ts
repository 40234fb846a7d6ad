import { asJsonObject, isJsonObject, type JsonObject, ownEntry } from '../../../contract/json-object.ts';
import { CONNECTOR_CALL_METADATA, type ConnectorCall, engineConnectorTool } from '../../../shared/connector-call.ts';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { firstText } from '../../../shared/first-text.ts';
import type { AddressReach, RepeatedCall } from '../../../shared/permission-labels.ts';
import { readSessionKinshipUpdate, SessionKinship } from '../../../shared/session-kinship.ts';
import { CallsUnderWay, type ReadMessages, type ToolCall } from './calls-under-way.ts';
import { holdsCutAnswer } from './cut-answers.ts';
import { fileDeed } from './file-deed.ts';

interface QuestionPreparationDeps {
  readonly readMessages: ReadMessages;
  addressReach(address: string | null): Promise<AddressReach>;
  readonly wait?: (ms: number) => Promise<unknown>;
}

/** A question that isn't with the window yet. */
interface Question {
  readonly permission: string;
  readonly sessionID: string;
  readonly directory: string | null;
  readonly metadata: JsonObject;
  /** Null when it can't be found. */
  call(): Promise<ToolCall | null>;
}

interface Preparation {
  readonly id: string;
  readonly sessionID: string;
  isOver: boolean;
}

/** What is added to a question's metadata. */
type Describe = (question: Question) => Promise<JsonObject>;

/**
 * Adds to a permission question what the call behind it will do, so that rules and the person can judge it. That may have to be
 * waited for: the question waits, other events don't wait for the question.
 */
export class QuestionPreparation {
  readonly #deps: QuestionPreparationDeps;
  readonly #calls: CallsUnderWay;
  readonly #kinship = new SessionKinship();
  readonly #underway = new Set<Preparation>();
  readonly #described: Readonly<Record<string, Describe>>;

  constructor(deps: QuestionPreparationDeps) {
    this.#deps = deps;
    this.#calls = new CallsUnderWay(deps.readMessages, deps.wait);
    const aboutFile: Describe = (question) => this.#describeFile(question);
    this.#described = {
      edit: aboutFile,
      write: aboutFile,
      patch: aboutFile,
      external_directory: aboutFile,
      doom_loop: describeRepeatedCall,
      webfetch: async ({ metadata }) => ({ resolvedAddress: await deps.addressReach(firstText(metadata.url)) }),
    };
  }

  /** Every event bound for the window passes here. */
  route(event: RelayedEvent, send: (event: RelayedEvent) => void): void {
    this.#learn(event);
    if (this.#describerOf(event)) void this.prepare(event).then((prepared) => prepared && send(prepared));
    else send(event);
  }

  /** The event as the window should get it, or null when nobody waits for an answer any more. Never fails. */
  async prepare(event: RelayedEvent): Promise<RelayedEvent | null> {
    const describe = this.#describerOf(event);
    const { id, permission, tool } = event.properties;
    const sessionID = firstText(event.sessionID, event.properties.sessionID);
    if (!describe || typeof id !== 'string' || typeof permission !== 'string' || sessionID === null) return event;

    const metadata = asJsonObject(event.properties.metadata);
    const directory = firstText(metadata.directory, event.directory);
    const { messageID, callID } = asJsonObject(tool);
    const preparation: Preparation = { id, sessionID, isOver: false };
    this.#underway.add(preparation);
    const added = await describe({
      ...{ permission, sessionID, directory, metadata },
      call: async () => {
        if (typeof messageID !== 'string' || typeof callID !== 'string' || directory === null) return null;
        return this.#calls.find({ sessionID, directory, messageID, callID }, () => preparation.isOver);
      },
    });
    this.#underway.delete(preparation);
    if (preparation.isOver) return null;
    return { ...event, properties: { ...event.properties, metadata: { ...metadata, ...added } } };
  }

  /** The engine is gone with all that it has asked. */
  reset(): void {
    this.#end(() => true);
    this.#calls.forget();
  }

  #describerOf({ type, properties: { permission } }: RelayedEvent): Describe | undefined {
    if (type !== 'permission.asked' || typeof permission !== 'string') return undefined;
    return engineConnectorTool(permission) ? describeConnectorCall : ownEntry(this.#described, permission);
  }

  #learn(event: RelayedEvent): void {
    this.#calls.note(event);
    const kin = readSessionKinshipUpdate(event);
    if (kin) this.#kinship.apply(kin);
    const { type, properties } = event;
    if (type === 'permission.replied') {
      const answered = properties.requestID ?? properties.permissionID ?? properties.id;
      this.#end(({ id }) => id === answered);
    }
    if (type !== 'session.idle' && type !== 'session.deleted') return;
    const over = firstText(event.sessionID, properties.sessionID);
    this.#end(({ sessionID }) => sessionID === over);
    if (over !== null) this.#calls.forget(over);
  }

  #end(isOver: (preparation: Preparation) => boolean): void {
    for (const preparation of this.#underway) preparation.isOver ||= isOver(preparation);
  }

  async #describeFile({ sessionID, directory, metadata, call }: Question): Promise<JsonObject> {
    const { resolvedArea } = metadata;
    const path = firstText(metadata.resolvedPath);
    const waiting = await call();
    const deed = waiting && (await fileDeed(waiting, path));
    const isStored = resolvedArea === 'engine-storage' && path !== null && directory !== null;
    const spellings = [path, firstText(metadata.filepath, metadata.filePath)].filter((each) => each !== null);
    const isReadable = isStored && (await this.#wasCut(spellings, sessionID, directory));
    return { ...(deed && { resolvedDeed: deed }), ...(isReadable && { resolvedArea: 'engine-reading' }) };
  }

  /** A chat may have a subtask read what was too long for itself. */
  async #wasCut(spellings: readonly string[], sessionID: string, directory: string): Promise<boolean> {
    for (const session of new Set([sessionID, this.#kinship.rootOf(sessionID)])) {
      const history = await this.#deps.readMessages(session, directory).catch(() => null);
      if (history && (await holdsCutAnswer(spellings, history))) return true;
    }
    return false;
  }
}

const describeConnectorCall: Describe = async ({ permission, call }) => {
  const connectorCall = connectorCallOf(permission, (await call())?.input ?? null);
  return connectorCall ? { [CONNECTOR_CALL_METADATA]: connectorCall } : {};
};

/** The engine itself tells of the call, as far as it can. */
const describeRepeatedCall: Describe = async ({ metadata, call }) => {
  const { tool, input } = metadata;
  const repeated = typeof tool === 'string' && isJsonObject(input) ? { tool, input } : await call();
  if (!repeated) return {};
  const connectorCall = connectorCallOf(repeated.tool, repeated.input);
  if (connectorCall) return { [CONNECTOR_CALL_METADATA]: connectorCall };
  return { repeatedCall: repeated satisfies RepeatedCall };
};

/** What the call of a connector's tool will send, or null when it names no call. */
function connectorCallOf(engineTool: string, input: JsonObject | null): ConnectorCall | null {
  const tool = engineConnectorTool(engineTool);
  if (!tool) return null;
  if (tool.via === 'direct') {
    return { name: tool.name, ...(input ? { arguments: input } : { arguments: {}, argumentsMissing: true }) };
  }
  const { name, arguments: given = {} } = input ?? {};
  return typeof name === 'string' && name !== '' && isJsonObject(given) ? { name, arguments: given } : null;
}
