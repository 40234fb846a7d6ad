/*
 * Holds the open documents of one application and keeps the hub informed about them. The documents
 * lie in one map under their real paths, and work on each goes through a lane of its own, so that
 * requests of the hub, commands of the person and closing follow one another. A new connection
 * lists all documents in its hello, and the greeting is then compared with the map. In between,
 * single messages report what is opened, closed, activated or changed.
 */
import { realpathSync } from 'node:fs';
import { basename } from 'node:path';
import {
  DRIVER_PROTOCOL,
  type DriverDocument,
  documentKeySchema,
  openedDocumentSchema,
  RPC_EDITOR_MODAL,
  RPC_INVALID_PARAMS,
} from '../../src/contract/document-driver.ts';
import { RpcError } from '../../src/contract/rpc-error.ts';
import { createLanes } from '../../src/shared/lanes.ts';
import { keepConnected } from './connection/hub-connection.ts';
import type { DriverKind, OpenDocument } from './driver-kind.ts';

interface Held {
  readonly title: string;
  readonly path: string;
  readonly document: OpenDocument;
  /**
   * Given by the hub, in its reply to document.opened or in a greeting; null until then.
   */
  documentId: string | null;
}

/** Word, Excel or PowerPoint with its open documents, each known by its path. */
export interface Application {
  readonly kind: DriverKind;
  readonly documents: ReadonlyMap<string, Readonly<Held>>;
  readonly active: string | null;
  /** Rejects when the file can't be opened. Answers with its key. */
  open(path: string): Promise<string>;
  close(key: string): Promise<void>;
  activate(key: string): void;
  /** With null the person closes it. */
  showDialog(title: string | null): void;
  /** After everything else that is being done with the document. */
  use<Result>(key: string, task: (document: OpenDocument) => Promise<Result>): Promise<Result>;
  /** Once everything that is being done with its documents is done. */
  quit(): Promise<void>;
}

interface ApplicationDeps {
  readonly kind: DriverKind;
  readonly version: string;
  /** Orvanta's data folder. */
  readonly folder: string;
  say(line: string): void;
}

export function createApplication({ kind, version, folder, say }: ApplicationDeps): Application {
  const { type, profile, capabilities } = kind;
  const documents = new Map<string, Held>();
  const inLane = createLanes();
  let active: string | null = null;
  // Null means no dialog, an empty text a dialog without a title.
  let dialog: string | null = null;

  const describe = (key: string, { title, path, document: { metrics } }: Held): DriverDocument => ({
    key,
    title,
    path,
    active: key === active,
    ...(metrics && { metrics }),
  });

  // Without a connection the reply is null, which fails the schema and leaves documentId as it
  // was. The next hello lists the document anyway.
  const tell = async (key: string, held: Held) => {
    const reply = openedDocumentSchema.safeParse(await hub.request('document.opened', describe(key, held)));
    if (reply.success) held.documentId = reply.data.documentId;
  };

  function use<Result>(key: string, task: (document: OpenDocument) => Promise<Result>): Promise<Result> {
    return inLane(key, async () => {
      // Looked up only when its turn comes, since a close that was queued earlier may have removed
      // the document.
      const held = documents.get(key);
      if (!held) throw new RpcError(RPC_INVALID_PARAMS, 'This document is not open.');
      // Kept for the comparison after the task. A document has to replace its metrics object
      // rather than alter it in place, or the change goes unnoticed.
      const { metrics } = held.document;
      try {
        return await task(held.document);
      } finally {
        // Runs also after a failed task, which may have changed something before it failed. The
        // lane doesn't wait for the hub's reply.
        if (JSON.stringify(metrics) !== JSON.stringify(held.document.metrics)) void tell(key, held);
      }
    });
  }

  async function answer(method: string, params: unknown): Promise<unknown> {
    const { data } = documentKeySchema.safeParse(params);
    if (!data) throw new RpcError(RPC_INVALID_PARAMS, 'The request names no document.');
    // The dialog is looked at inside the lane, so what counts is whether one is open when the
    // request gets its turn, not when it arrived.
    return use(data.key, (document) => {
      if (dialog === null) return document.answer(method, params);
      throw new RpcError(RPC_EDITOR_MODAL, `${type} is showing a dialog.`, dialog === '' ? {} : { title: dialog });
    });
  }

  const hub = keepConnected({
    folder,
    answer,
    hello: () => ({
      protocol: DRIVER_PROTOCOL,
      driver: { type, version },
      profile,
      capabilities: [...capabilities],
      pairingToken: null,
      documents: [...documents].map(([key, held]) => describe(key, held)),
    }),
    onGreeted({ documents: known }) {
      for (const { key, documentId } of known) {
        const held = documents.get(key);
        // The hub knows a document that is no longer held here, such as one closed while the
        // greeting was on its way.
        if (held) held.documentId = documentId;
        else hub.notify('document.closed', { key });
      }
      // Opened while the greeting was on its way.
      const isKnown = new Set(known.map(({ key }) => key));
      for (const [key, held] of documents) if (!isKnown.has(key)) void tell(key, held);
      say(`${type} is connected to Orvanta.`);
    },
    onRefused: (message) => say(`${type} was refused: ${message}`),
    onLost: () => say(`${type} waits for Orvanta.`),
  });

  return {
    kind,
    documents,
    get active() {
      return active;
    },
    async open(path) {
      // Links are resolved, so one file reached by two paths has one key and can't be opened
      // twice. Throws when the file doesn't exist.
      const key = realpathSync(path);
      if (documents.has(key)) throw new Error('It is open already.');
      // Opened before anything is recorded: when the kind rejects the file, neither the map nor
      // the active document changes.
      const held: Held = { title: basename(path), path, document: await kind.open(path), documentId: null };
      documents.set(key, held);
      active = key;
      await tell(key, held);
      return key;
    },
    close: (key) =>
      inLane(key, async () => {
        // A second close of the same document finds nothing to delete and tells the hub nothing.
        if (!documents.delete(key)) return;
        if (active === key) active = null;
        hub.notify('document.closed', { key });
      }),
    activate(key) {
      active = key;
      hub.notify('document.activated', { key });
    },
    showDialog(title) {
      dialog = title;
    },
    use,
    async quit() {
      // An empty task at the end of each lane finishes only after everything queued before it. The
      // connection is ended afterwards, so that answers to requests can still go out.
      await Promise.all([...documents.keys()].map((key) => inLane(key, async () => {})));
      hub.end();
    },
  };
}
