import { basename } from 'node:path';
import {
  orvantaMetadata,
  type PlantedPreset,
  plantedPreset,
  plantedTemporary,
} from '../../../contract/chat-metadata.ts';
import { isJsonObject } from '../../../contract/json-object.ts';

/** What an account's chats are, as far as this run of the program has made them or read it from the engine. */
export interface KnownChats {
  /** Makes a chat in a new folder, which belongs to it though the engine doesn't list it yet. */
  whileMaking<Made>(folder: string, make: () => Promise<Made>): Promise<Made>;
  /** Of the chats that are being made now. */
  foldersInMaking(): readonly string[];
  noteMade(sessionID: string, marks: { readonly temporary: boolean; readonly preset: PlantedPreset | null }): void;
  /** Whether the chat was made by this run, or is being made: the engine may list it before it has answered. */
  isOfThisRun(sessionID: string, directory: string): boolean;

  /** Learns from the engine's whole list, in which a part may stand before the chat that it belongs to. */
  learn(rows: readonly unknown[]): void;
  /** Whether the chat's marks were read or set in this run. */
  knows(sessionID: string): boolean;
  /** What the engine is to keep about a known chat that gets another working folder. */
  metadataWith(workingDirectory: string | null, sessionID: string): ReturnType<typeof orvantaMetadata>;

  /** Temporary chats leave no trace at the server: those marked so, and all that the agent began within them. */
  isTemporary(sessionID: string): boolean;
  hasTemporary(): boolean;
  /** Whether the engine's record is of a temporary chat; if so, its id is known from now on. */
  coversTemporary(record: unknown): boolean;
  /** For what belongs to a temporary chat by a longer line of parents. */
  noteTemporary(sessionID: string): void;
  /** The chat is gone. */
  forget(sessionID: string): void;
}

export function createKnownChats(): KnownChats {
  /** By chat, for those whose marks are known. */
  const presets = new Map<string, PlantedPreset | null>();
  const temporary = new Set<string>();
  const madeHere = new Set<string>();
  const inMaking = new Set<string>();
  const isTemporary = (id: unknown) => typeof id === 'string' && temporary.has(id);

  const coversTemporary = (record: unknown) => {
    if (!isJsonObject(record)) return false;
    const { id, parentID, metadata } = record;
    const isCovered = isTemporary(id) || plantedTemporary(metadata) || isTemporary(parentID);
    if (isCovered && typeof id === 'string') temporary.add(id);
    return isCovered;
  };

  return {
    async whileMaking(folder, make) {
      inMaking.add(folder);
      try {
        return await make();
      } finally {
        inMaking.delete(folder);
      }
    },
    foldersInMaking: () => [...inMaking],
    noteMade(sessionID, marks) {
      madeHere.add(sessionID);
      presets.set(sessionID, marks.preset);
      if (marks.temporary) temporary.add(sessionID);
    },
    isOfThisRun: (sessionID, directory) =>
      madeHere.has(sessionID) || [...inMaking].some((folder) => basename(folder) === basename(directory)),

    learn(rows) {
      let known: number;
      do {
        known = temporary.size;
        for (const row of rows) coversTemporary(row);
      } while (temporary.size > known);
      for (const { id, metadata } of rows.filter(isJsonObject)) {
        if (typeof id === 'string' && !presets.has(id)) presets.set(id, plantedPreset(metadata));
      }
    },
    knows: (sessionID) => presets.has(sessionID),
    metadataWith: (workingDirectory, sessionID) =>
      orvantaMetadata(workingDirectory, isTemporary(sessionID), presets.get(sessionID)),

    isTemporary,
    hasTemporary: () => temporary.size > 0,
    coversTemporary,
    noteTemporary: (sessionID) => void temporary.add(sessionID),
    forget(sessionID) {
      for (const chats of [presets, temporary, madeHere]) chats.delete(sessionID);
    },
  };
}
