/*
 * Reads threads together with the device they came from, and turns such a row into the view that
 * is handed out. The shared query supplies the joined columns that the row type describes, and the
 * lookup adds the owner and the id to it. Building the view needs only the row, so it asks the
 * database nothing more. Refusals of a thread change are built here too, from their code alone.
 */
import { plantedWorkingDirectory } from '../../../src/contract/chat-metadata.ts';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import {
  THREAD_MUTATION_REFUSAL_STATUS,
  type ThreadMutationRefusalCode,
  type ThreadOriginDevice,
  type ThreadView,
} from '../../../src/contract/threads.ts';
import { refuse } from '../checked-routes.ts';
import type { BoxDatabase } from '../storage/box-database.ts';

export interface ThreadRow {
  readonly seq: number;
  readonly id: string;
  /**
   * The lookup by id doesn't filter on this, so a caller that wants only living threads has to
   * check it.
   */
  readonly deleted_at: number | null;
  readonly revision: number;
  readonly message_count: number;
  readonly part_count: number;
  readonly parent_thread_id: string | null;
  readonly forked_from_thread_id: string | null;
  readonly forked_from_message_id: string | null;
  readonly origin_device_id: string;
  readonly preset_id: string | null;
  readonly created_ms: number | null;
  readonly updated_ms: number;
  readonly last_turn_at: number | null;
  readonly pinned_at: number | null;
  readonly archived_at: number | null;
  readonly group_id: string | null;
  readonly read_at: number | null;
  readonly unread: number;
  readonly preset_sites: string | null;
  readonly info: string;
  readonly device_name: string | null;
  /** Null for a device that has never sent a chat itself. */
  readonly device_platform: ThreadOriginDevice['platform'] | null;
}

/**
 * The left join keeps a thread whose device has no row of its own; its device columns are then
 * null. It ends without a WHERE, so that each reader can append its own condition.
 */
export const SELECT_THREADS = `
  SELECT threads.*, thread_devices.name AS device_name, thread_devices.platform AS device_platform
  FROM threads LEFT JOIN thread_devices
    ON thread_devices.person_id = threads.person_id AND thread_devices.id = threads.origin_device_id
`;

/** A person's thread, also a deleted one. */
export const findThread = (database: BoxDatabase, personId: string, id = '') =>
  database.first<ThreadRow>(`${SELECT_THREADS} WHERE threads.person_id = ? AND threads.id = ?`, personId, id);

/**
 * Without a device platform the whole origin_device is null, though origin_device_id is still
 * filled in.
 */
export function threadView(row: ThreadRow): ThreadView {
  // The cast checks nothing, which is why directory is tested for being a string further down.
  // Text that isn't JSON makes the whole view throw.
  const info = JSON.parse(row.info) as JsonObject;
  // A folder planted in the metadata goes before info.directory, which counts only when nothing is
  // planted.
  const folder = plantedWorkingDirectory(info.metadata);
  return {
    id: row.id,
    info,
    parent_thread_id: row.parent_thread_id,
    forked_from_thread_id: row.forked_from_thread_id,
    forked_from_message_id: row.forked_from_message_id,
    origin_device_id: row.origin_device_id,
    execution_target: 'local',
    created_ms: row.created_ms,
    updated_ms: row.updated_ms,
    pinned_at: row.pinned_at,
    archived_at: row.archived_at,
    group_id: row.group_id,
    last_turn_at: row.last_turn_at,
    read_at: row.read_at,
    unread: row.unread === 1,
    origin_device: row.device_platform && {
      id: row.origin_device_id,
      name: row.device_name,
      platform: row.device_platform,
    },
    working_directory: folder.planted ? folder.value : typeof info.directory === 'string' ? info.directory : null,
    preset_id: row.preset_id,
    preset_sites: row.preset_sites === null ? null : JSON.parse(row.preset_sites),
  };
}

export const refuseThread = (code: ThreadMutationRefusalCode) => refuse(THREAD_MUTATION_REFUSAL_STATUS[code], code);
