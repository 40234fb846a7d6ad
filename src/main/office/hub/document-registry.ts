/*
 * Keeps in memory which drivers are connected, which documents they have open and which document
 * is active in each profile. A driver is attached first, and its documents are then opened under
 * the id it got. Callers work with document ids, which are resolved by a search through the
 * drivers, so whatever is closed or detached stops being found at once. Each document also carries
 * a random mark for its state: an edit must present the current mark and replaces it, which keeps
 * two edits from starting from one reading.
 */
import { randomBytes } from 'node:crypto';
import {
  DOCUMENT_PROFILE,
  type DriverDocument,
  type DriverProfile,
  type HubPolicy,
} from '../../../contract/document-driver.ts';

const READ_MARK_BYTES = 6;

export interface DriverDescriptor {
  readonly type: string;
  readonly version: string;
  readonly profile: DriverProfile;
  readonly capabilities: readonly string[];
}

export interface RequestChannel {
  /** Rejects with an `RpcError`, an `RpcTimeoutError`, or because the connection is closed. */
  request(method: string, params: object, timeoutMs?: number): Promise<unknown>;
}

export interface LocatedDocument {
  readonly driverId: string;
  readonly profile: DriverProfile;
  /** The driver's own name for the document. */
  readonly key: string;
  readonly title: string;
  readonly capabilities: readonly string[];
  readonly channel: RequestChannel;
}

export interface ListedDocument extends Omit<DriverDocument, 'key'> {
  readonly documentId: string;
  /** The application's name. */
  readonly editor: string;
}

export interface RegistrySnapshot {
  readonly editors: readonly (Omit<DriverDescriptor, 'profile'> & { readonly driverId: string })[];
  readonly activeDocumentId: string | null;
  readonly documents: readonly ListedDocument[];
}

/**
 * Held by whoever began an edit. If unchanged is not called, the new mark stays and the older
 * readings are void.
 */
export interface EditTurn {
  /** The batch has changed nothing: what was read before it holds again. */
  unchanged(): void;
}

/** The connected drivers and the documents that each has open. Ids are given once only. */
export interface DocumentRegistry {
  readonly policy: HubPolicy;
  attach(descriptor: DriverDescriptor, channel: RequestChannel): string;
  detach(driverId: string): void;
  /** The returned function ends it. */
  onDriversChanged(listener: () => void): () => void;
  /** Also takes what has changed about a document that is open already. */
  open(driverId: string, document: DriverDocument): string;
  close(driverId: string, key: string): void;
  activate(driverId: string, key: string): void;
  locate(documentId: string): LocatedDocument | null;
  /** Names the state in which the document is read now. */
  readMark(documentId: string): string | null;
  /** Null when the document has been edited since the reading that the mark names: the edit would miss its place. */
  beginEdit(documentId: string, readMark: string): EditTurn | null;
  snapshot(profile?: DriverProfile): RegistrySnapshot;
}

interface Entry {
  readonly documentId: string;
  descriptor: DriverDocument;
  readMark: string;
}

interface Driver {
  readonly descriptor: DriverDescriptor;
  readonly channel: RequestChannel;
  readonly documents: Map<string, Entry>;
}

/** The number of the first document differs from run to run: a chat still knows the ids of the runs before. */
export function createDocumentRegistry(policy: HubPolicy, firstDocument = 1): DocumentRegistry {
  const drivers = new Map<string, Driver>();
  // One active document per profile, across all its drivers: the last one to be reported wins.
  const active = new Map<DriverProfile, string>();
  const listeners = new Set<() => void>();
  let lastDriver = 0;
  let nextDocument = firstDocument;

  const tellListeners = () => {
    for (const listener of listeners) listener();
  };

  const deactivate = ({ descriptor }: Driver, { documentId }: Entry) => {
    // Clears the place only if this document still holds it; another one may have become active
    // since. No other document moves up, so the profile then has no active one.
    if (active.get(descriptor.profile) === documentId) active.delete(descriptor.profile);
  };

  const find = (documentId: string) => {
    for (const [driverId, driver] of drivers) {
      for (const entry of driver.documents.values()) {
        if (entry.documentId === documentId) return { driverId, driver, entry };
      }
    }
    return null;
  };

  return {
    policy,
    attach(descriptor, channel) {
      lastDriver += 1;
      const driverId = `drv-${lastDriver}`;
      drivers.set(driverId, { descriptor, channel, documents: new Map() });
      // Runs before the caller has the id, so a listener that takes a snapshot here sees the
      // driver without documents.
      tellListeners();
      return driverId;
    },
    detach(driverId) {
      const driver = drivers.get(driverId);
      if (!driver) return;
      // The active map holds bare document ids, so they have to be cleared here; otherwise a
      // snapshot would go on naming a document that is gone.
      for (const entry of driver.documents.values()) deactivate(driver, entry);
      drivers.delete(driverId);
      tellListeners();
    },
    onDriversChanged(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    open(driverId, document) {
      const driver = drivers.get(driverId);
      // Unlike close and activate, which ignore an unknown driver, this throws, because it has to
      // return an id.
      if (!driver) throw new Error(`Unknown driver ${driverId}`);
      let entry = driver.documents.get(document.key);
      // The descriptor is replaced whole, while the id and the mark stay: a new title or path
      // doesn't make a reading stale.
      if (entry) entry.descriptor = document;
      else {
        entry = { documentId: `doc-${nextDocument}`, descriptor: document, readMark: freshMark() };
        // Counts up on opening and never goes back, so a document that is closed and opened again
        // under its old key gets a new number.
        nextDocument += 1;
        driver.documents.set(document.key, entry);
      }
      if (document.active) active.set(driver.descriptor.profile, entry.documentId);
      return entry.documentId;
    },
    close(driverId, key) {
      const driver = drivers.get(driverId);
      const entry = driver?.documents.get(key);
      if (!driver || !entry) return;
      deactivate(driver, entry);
      driver.documents.delete(key);
    },
    activate(driverId, key) {
      const driver = drivers.get(driverId);
      const entry = driver?.documents.get(key);
      if (driver && entry) active.set(driver.descriptor.profile, entry.documentId);
    },
    locate(documentId) {
      const found = find(documentId);
      if (!found) return null;
      const { driverId, driver, entry } = found;
      const { profile, capabilities } = driver.descriptor;
      const { key, title } = entry.descriptor;
      return { driverId, profile, key, title, capabilities, channel: driver.channel };
    },
    readMark: (documentId) => find(documentId)?.entry.readMark ?? null,
    beginEdit(documentId, readMark) {
      const entry = find(documentId)?.entry;
      // Covers an unknown document too: its mark is undefined, which equals no string.
      if (entry?.readMark !== readMark) return null;
      const ownMark = freshMark();
      // The mark changes before the edit runs, not after. With mark A read twice, the first
      // beginEdit puts B in its place, and the second, still bringing A, gets null.
      entry.readMark = ownMark;
      return {
        unchanged() {
          // Goes back only while no other edit has begun. If the marks went from A to B to C, the
          // turn that owns B finds C and leaves it, since the later edit may have changed the
          // document.
          if (entry.readMark === ownMark) entry.readMark = readMark;
        },
      };
    },
    // Without an argument it shows the DOCUMENT_PROFILE drivers only; those of other profiles have
    // to be asked for.
    snapshot(profile = DOCUMENT_PROFILE) {
      const activeDocumentId = active.get(profile) ?? null;
      const shown = [...drivers].filter(([, { descriptor }]) => descriptor.profile === profile);
      return {
        editors: shown.map(([driverId, { descriptor }]) => {
          const { type, version, capabilities } = descriptor;
          return { driverId, type, version, capabilities };
        }),
        activeDocumentId,
        documents: shown.flatMap(([, { descriptor: editor, documents }]) =>
          [...documents.values()].map(({ documentId, descriptor }) => {
            const { title, path, metrics } = descriptor;
            // Worked out from the active map, not from the flag the driver last sent, so at most
            // one listed document is active.
            const isActive = documentId === activeDocumentId;
            return { documentId, title, path, active: isActive, editor: editor.type, ...(metrics && { metrics }) };
          }),
        ),
      };
    },
  };
}

function freshMark(): string {
  return randomBytes(READ_MARK_BYTES).toString('hex');
}
