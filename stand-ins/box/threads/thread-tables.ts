/** People write "е" for "ё" and mean the same word. */
const plainWords = (column: string) => `replace(replace(${column}, 'ё', 'е'), 'Ё', 'Е')`;

/**
 * The rowid is the message's seq, which is how a hit finds its message again. Only the index gets
 * the folded letters: the table takes its content from thread_messages, so excerpts show "ё" as it
 * was written. Searches must fold their words the same way, or "ёлка" would miss "елка".
 */
const INDEXED = `INSERT INTO transcripts (rowid, text) VALUES (new.seq, ${plainWords('new.text')});`;
/**
 * FTS5 keeps no copy of the text here, so its delete command must be given exactly what was
 * indexed, folded in the same way. Other text would leave stale entries behind and damage the
 * index.
 */
const NO_LONGER_INDEXED = `
  INSERT INTO transcripts (transcripts, rowid, text) VALUES ('delete', old.seq, ${plainWords('old.text')});
`;

/** What the rows of a chat list are found and ordered by. */
const LISTED = 'WHERE parent_thread_id IS NULL AND deleted_at IS NULL';

/**
 * The tables for chats, with triggers that keep the search index in step with the messages; a
 * rewrite touches the index only when the text differs. The columns active_ms and born_ms are
 * computed and can't be written: with no last turn and updated_ms 5000, active_ms is 5000. The
 * three list indexes cover only undeleted chats without a parent, so a query must ask for both
 * conditions to use them. Ids of chats are unique per person and ids of messages per chat, which
 * is why rows are joined by seq.
 */
export const THREAD_TABLES = {
  name: 'threads',
  sql: `
    CREATE TABLE thread_devices (
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      id TEXT NOT NULL,
      platform TEXT NOT NULL,
      name TEXT,
      PRIMARY KEY (person_id, id)
    );

    CREATE TABLE thread_groups (
      id TEXT PRIMARY KEY,
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      name TEXT NOT NULL,
      color TEXT NOT NULL,
      position INTEGER NOT NULL,
      created_ms INTEGER NOT NULL
    );
    CREATE INDEX thread_groups_of_person ON thread_groups (person_id, position);

    CREATE TABLE threads (
      seq INTEGER PRIMARY KEY,
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      id TEXT NOT NULL,
      deleted_at INTEGER,
      revision INTEGER NOT NULL DEFAULT 1,
      message_count INTEGER NOT NULL DEFAULT 0,
      part_count INTEGER NOT NULL DEFAULT 0,
      parent_thread_id TEXT,
      forked_from_thread_id TEXT,
      forked_from_message_id TEXT,
      origin_device_id TEXT NOT NULL,
      preset_id TEXT,
      created_ms INTEGER,
      updated_ms INTEGER NOT NULL,
      last_turn_at INTEGER,
      pinned_at INTEGER,
      archived_at INTEGER,
      group_id TEXT REFERENCES thread_groups ON DELETE SET NULL,
      read_at INTEGER,
      unread INTEGER NOT NULL DEFAULT 0,
      title_key TEXT NOT NULL,
      active_ms INTEGER AS (coalesce(last_turn_at, updated_ms)),
      born_ms INTEGER AS (coalesce(created_ms, last_turn_at, updated_ms)),
      preset_sites TEXT,
      info TEXT NOT NULL,
      UNIQUE (person_id, id)
    );
    CREATE INDEX threads_by_activity ON threads (person_id, active_ms) ${LISTED};
    CREATE INDEX threads_by_birth ON threads (person_id, born_ms) ${LISTED};
    CREATE INDEX threads_by_title ON threads (person_id, title_key) ${LISTED};
    CREATE INDEX threads_of_group ON threads (group_id) WHERE group_id IS NOT NULL;
    CREATE INDEX threads_of_parent ON threads (person_id, parent_thread_id) WHERE parent_thread_id IS NOT NULL;

    -- A removed message keeps its row, so that its id stays known.
    CREATE TABLE thread_messages (
      seq INTEGER PRIMARY KEY,
      thread INTEGER NOT NULL REFERENCES threads ON DELETE CASCADE,
      id TEXT NOT NULL,
      removed INTEGER NOT NULL,
      part_count INTEGER NOT NULL,
      role TEXT,
      created_ms INTEGER,
      turn_ms INTEGER,
      text TEXT NOT NULL,
      info TEXT NOT NULL,
      parts TEXT NOT NULL,
      UNIQUE (thread, id)
    );

    CREATE VIRTUAL TABLE transcripts USING fts5 (text, content = 'thread_messages', content_rowid = 'seq');
    CREATE TRIGGER message_added AFTER INSERT ON thread_messages BEGIN ${INDEXED} END;
    CREATE TRIGGER message_dropped AFTER DELETE ON thread_messages BEGIN ${NO_LONGER_INDEXED} END;
    CREATE TRIGGER message_rewritten AFTER UPDATE OF text ON thread_messages WHEN old.text <> new.text
    BEGIN ${NO_LONGER_INDEXED} ${INDEXED} END;

    CREATE TABLE checkpoints (
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      key TEXT NOT NULL,
      applied_ms INTEGER NOT NULL,
      answer TEXT NOT NULL,
      PRIMARY KEY (person_id, key)
    );
    CREATE INDEX checkpoints_by_time ON checkpoints (applied_ms);
  `,
};
