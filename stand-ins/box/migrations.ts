/*
 * Builds, when the module loads, the ordered list of SQL steps that give a box its tables, its
 * full-text index and its first rows. The strings above the list are pasted into the SQL: the
 * trigger bodies, the condition shared by three partial indexes on threads, and the example
 * records. Later steps build on earlier ones and carry data over, as when the content of datasets
 * is copied into dataset_versions before its column is dropped, so order matters within a step
 * too. Editing a constant reaches only databases that have not had its step yet.
 */
import { PRACTICE_MODEL, PRACTICE_PROVIDER } from './models/model-catalogue.ts';
import type { Migration } from './storage/box-database.ts';

/** People write "е" for "ё" and mean the same word. */
const plainWords = (column: string) => `replace(replace(${column}, 'ё', 'е'), 'Ё', 'Е')`;

/**
 * Body of the triggers that put a message into the transcripts index. The rowid has to be the seq
 * of the message, because transcripts is an external-content table: it stores only the index and
 * reads the text itself from the thread_messages row with that number. So the index knows the
 * folded words while a column read back from transcripts still has its ё: a message with «ёлка» is
 * indexed as «елка», and a search for «ёлка» has to be folded as well to find it. The closing
 * semicolon is needed between BEGIN and END.
 */
const INDEXED = `INSERT INTO transcripts (rowid, text) VALUES (new.seq, ${plainWords('new.text')});`;
/**
 * Takes a message out of the transcripts index. FTS5 reads a value in the column named like the
 * table as a command, here 'delete', and needs the very text that was indexed, since it works out
 * from it which entries to remove. That is why old.text is folded in the same way as new.text was;
 * the unfolded text would leave entries behind and damage the index. When a text changes, this has
 * to run before the insert, so that «ёж» goes out as «еж» and the new words come in under the same
 * rowid.
 */
const NO_LONGER_INDEXED = `
  INSERT INTO transcripts (transcripts, rowid, text) VALUES ('delete', old.seq, ${plainWords('old.text')});
`;

/** What the rows of a chat list are found and ordered by. */
const LISTED = 'WHERE parent_thread_id IS NULL AND deleted_at IS NULL';

/**
 * Example deals that a new box starts with, stored as records of the service named crm. The
 * position in this list decides the id, so moving or inserting a deal gives others different ids
 * in boxes created later, while existing boxes keep theirs. The values end up inside a
 * single-quoted SQL literal without escaping, so none may contain a single quote; the angled
 * quotes and the № sign have no meaning there. A client may appear twice, as one does here,
 * because only the service and the id together have to be unique.
 */
const DEALS = [
  { client: 'Северный лес', subject: 'Мебель для нового офиса', stage: 'Переговоры', amount: 1_480_000 },
  { client: 'Аптеки «Здравник»', subject: 'Обслуживание касс на год', stage: 'Договор', amount: 960_000 },
  { client: 'Школа № 12', subject: 'Проекторы и доски', stage: 'Оплата', amount: 412_500 },
  { client: 'Пекарня Орловой', subject: 'Вывеска и меню', stage: 'Первая встреча', amount: 85_000 },
  { client: 'Северный лес', subject: 'Перевозка архива', stage: 'Закрыта', amount: 64_000 },
];
/**
 * One SQL value tuple for each deal, in the column order of service_records: service, id, record.
 * The ids count from 101 and are text, so the deal at index 2 becomes '103' and its record holds
 * "amount":412500, the digit separators being only notation in the source. The spread copies the
 * deal and adds an empty notes list, so DEALS itself stays as it is and a reader of a record finds
 * a list there even before the first note. The tuples are joined with commas into a single INSERT,
 * which fails as a whole if one id is already taken.
 */
const DEAL_ROWS = DEALS.map((deal, index) => `('crm', '${101 + index}', '${JSON.stringify({ ...deal, notes: [] })}')`);

/**
 * Example tasks as rows of project, title, assignee, due day and status. The meaning hangs on the
 * position alone: all items are strings, so two swapped ones would compile and land under each
 * other's key. The project is repeated in each row and is what ties tasks together, so it must be
 * spelled the same way throughout. Days are written year first with leading zeros, which makes
 * their order as text the same as their order in time. As with the deals, no value may hold a
 * single quote.
 */
const TASKS = [
  ['Новый офис', 'Согласовать планировку', 'Дарья Нечаева', '2026-02-20', 'готова'],
  ['Новый офис', 'Выбрать поставщика мебели', 'Дарья Нечаева', '2026-03-06', 'в работе'],
  ['Новый офис', 'Перенести серверную', 'Павел Гордеев', '2026-03-27', 'новая'],
  ['Сайт компании', 'Обновить раздел вакансий', 'Инна Полякова', '2026-03-03', 'на проверке'],
  ['Сайт компании', 'Настроить резервное копирование', 'Павел Гордеев', '2026-03-12', 'в работе'],
  ['Обучение', 'Собрать заявки отделов', 'Инна Полякова', '2026-04-01', 'новая'],
];
/**
 * Turns the rows into value tuples for the service named tasks, with ids from '1' to '6' and an
 * empty comments list. Naming the items while destructuring gives the JSON its keys; a row that
 * lacks its last item would lose the status key without an error, as JSON.stringify leaves
 * undefined values out. The ids may start at 1 because the key of service_records is the service
 * together with the id, so they can't clash with those of the crm. They are inserted by a later
 * step than the deals, one that first renames the calendar services.
 */
const TASK_ROWS = TASKS.map(
  ([project, title, assignee, due, status], index) =>
    `('tasks', '${index + 1}', '${JSON.stringify({ project, title, assignee, due, status, comments: [] })}')`,
);

/** All tables. Applied once each, in this order. What has been committed here is never changed: a later entry mends it. */
export const MIGRATIONS: readonly Migration[] = [
  {
    name: 'accounts',
    sql: `
      CREATE TABLE box (name TEXT PRIMARY KEY, value TEXT NOT NULL);
      CREATE TABLE people (
        id TEXT PRIMARY KEY,
        email TEXT NOT NULL UNIQUE,
        name TEXT NOT NULL,
        role TEXT NOT NULL CHECK (role IN ('member', 'admin')),
        password_hash TEXT NOT NULL,
        banned INTEGER NOT NULL DEFAULT 0,
        created_ms INTEGER NOT NULL
      );
      CREATE TABLE sessions (
        token_hash TEXT PRIMARY KEY,
        person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE
      );
    `,
  },
  {
    name: 'groups',
    sql: `
      CREATE TABLE groups (id TEXT PRIMARY KEY, name TEXT NOT NULL, created_ms INTEGER NOT NULL);
      CREATE TABLE group_members (
        group_id TEXT NOT NULL REFERENCES groups ON DELETE CASCADE,
        person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
        level TEXT NOT NULL CHECK (level IN ('member', 'manager')),
        PRIMARY KEY (group_id, person_id)
      );
    `,
  },
  {
    name: 'reports',
    sql: 'CREATE TABLE bug_reports (id TEXT PRIMARY KEY, person_id TEXT NOT NULL REFERENCES people, record TEXT NOT NULL)',
  },
  {
    name: 'owners and sign-in through the browser',
    sql: `
      ALTER TABLE people ADD COLUMN wider_role TEXT NOT NULL DEFAULT 'member'
        CHECK (wider_role IN ('member', 'admin', 'owner'));
      UPDATE people SET wider_role = role;
      ALTER TABLE people DROP COLUMN role;
      ALTER TABLE people RENAME COLUMN wider_role TO role;
      ALTER TABLE people ADD COLUMN password_changed INTEGER NOT NULL DEFAULT 0;
      CREATE TABLE sign_in_codes (
        code_hash TEXT PRIMARY KEY,
        state TEXT NOT NULL,
        person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
        expires_ms INTEGER NOT NULL
      );
    `,
  },
  {
    name: 'who added a member of a group',
    sql: `
      ALTER TABLE group_members ADD COLUMN granted_by TEXT REFERENCES people;
      ALTER TABLE group_members ADD COLUMN granted_ms INTEGER;
    `,
  },
  {
    name: 'exports',
    sql: `
      CREATE TABLE exports (
        id TEXT PRIMARY KEY,
        at_ms INTEGER NOT NULL,
        person_id TEXT NOT NULL REFERENCES people,
        event TEXT NOT NULL
      )
    `,
  },
  {
    name: 'files',
    sql: `
      CREATE TABLE files (
        id TEXT PRIMARY KEY,
        person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
        name TEXT NOT NULL,
        origin TEXT NOT NULL CHECK (origin IN ('library', 'attachment')),
        created_ms INTEGER NOT NULL,
        version_id TEXT NOT NULL,
        version_ms INTEGER NOT NULL,
        sha256 TEXT NOT NULL,
        size_bytes INTEGER NOT NULL,
        used_ms INTEGER NOT NULL,
        trashed_ms INTEGER
      );
      CREATE INDEX files_of_people ON files (person_id, created_ms);
      CREATE TABLE file_threads (
        file_id TEXT NOT NULL REFERENCES files ON DELETE CASCADE,
        thread_id TEXT NOT NULL,
        linked_by TEXT NOT NULL CHECK (linked_by IN ('user', 'model')),
        PRIMARY KEY (file_id, thread_id)
      );
    `,
  },
  {
    name: 'dashboards',
    sql: `
      CREATE TABLE dashboards (
        id TEXT PRIMARY KEY,
        person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
        title TEXT NOT NULL,
        thread_id TEXT,
        created_ms INTEGER NOT NULL,
        updated_ms INTEGER NOT NULL
      );
      CREATE TABLE dashboard_versions (
        dashboard_id TEXT NOT NULL REFERENCES dashboards ON DELETE CASCADE,
        n INTEGER NOT NULL,
        id TEXT NOT NULL,
        parent INTEGER,
        label TEXT,
        thread_id TEXT,
        turn_id TEXT,
        created_ms INTEGER NOT NULL,
        spec TEXT NOT NULL,
        slice_results TEXT NOT NULL,
        PRIMARY KEY (dashboard_id, n)
      );
      -- Without content once it has gone with its file.
      CREATE TABLE datasets (
        id TEXT PRIMARY KEY,
        person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
        title TEXT NOT NULL,
        content TEXT
      );
      CREATE TABLE dataset_files (
        dataset_id TEXT NOT NULL REFERENCES datasets ON DELETE CASCADE,
        file_id TEXT NOT NULL,
        PRIMARY KEY (dataset_id, file_id)
      );
      CREATE INDEX datasets_of_files ON dataset_files (file_id);
    `,
  },
  {
    name: 'catalogue',
    sql: `
      CREATE TABLE catalogue (
        id TEXT PRIMARY KEY,
        collection TEXT NOT NULL,
        name TEXT NOT NULL,
        enabled INTEGER NOT NULL,
        group_id TEXT REFERENCES groups,
        owner_id TEXT REFERENCES people ON DELETE CASCADE,
        author_id TEXT REFERENCES people ON DELETE SET NULL,
        updated_ms INTEGER NOT NULL,
        details TEXT NOT NULL,
        CHECK (group_id IS NULL OR owner_id IS NULL)
      );
      CREATE TABLE grants (
        id TEXT PRIMARY KEY,
        entry_id TEXT NOT NULL REFERENCES catalogue ON DELETE CASCADE,
        person_id TEXT REFERENCES people ON DELETE CASCADE,
        group_id TEXT REFERENCES groups ON DELETE CASCADE,
        granted_by TEXT REFERENCES people ON DELETE SET NULL,
        granted_ms INTEGER NOT NULL,
        CHECK ((person_id IS NULL) <> (group_id IS NULL))
      );
    `,
  },
  {
    name: 'skills',
    sql: `
      CREATE TABLE skill_choices (
        person_id TEXT PRIMARY KEY REFERENCES people ON DELETE CASCADE,
        disabled TEXT NOT NULL
      );
    `,
  },
  {
    name: 'connectors',
    sql: `
      CREATE TABLE connector_tools (
        id TEXT PRIMARY KEY,
        connector_id TEXT NOT NULL REFERENCES catalogue ON DELETE CASCADE,
        name TEXT NOT NULL,
        description TEXT NOT NULL,
        input_schema TEXT NOT NULL,
        content_hash TEXT NOT NULL,
        tool_group TEXT NOT NULL CHECK (tool_group IN ('read', 'write', 'destructive')),
        group_confirmed INTEGER NOT NULL DEFAULT 0,
        approved INTEGER NOT NULL DEFAULT 0,
        always_ask INTEGER NOT NULL DEFAULT 0,
        decided_ms INTEGER,
        missing_ms INTEGER,
        UNIQUE (connector_id, name)
      );
      CREATE TABLE tool_decisions (
        person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
        connector_id TEXT NOT NULL REFERENCES catalogue ON DELETE CASCADE,
        tool TEXT NOT NULL,
        decision TEXT NOT NULL CHECK (decision IN ('allow', 'ask', 'block')),
        PRIMARY KEY (person_id, connector_id, tool)
      );
      CREATE TABLE connections (
        person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
        connector_id TEXT NOT NULL REFERENCES catalogue ON DELETE CASCADE,
        status TEXT NOT NULL,
        connected_ms INTEGER NOT NULL,
        credentials TEXT NOT NULL,
        PRIMARY KEY (person_id, connector_id)
      );
      CREATE TABLE consent_requests (
        secret_hash TEXT PRIMARY KEY,
        person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
        connector_id TEXT NOT NULL REFERENCES catalogue ON DELETE CASCADE,
        expires_ms INTEGER NOT NULL
      );
    `,
  },
  // Without a model no assistant starts, so a box has this one from the start, not as an example.
  {
    name: 'models',
    sql: `
      INSERT INTO catalogue (id, collection, name, enabled, updated_ms, details)
      VALUES ('practice', 'models', 'Пробная модель', 1, unixepoch() * 1000, '${JSON.stringify(PRACTICE_MODEL)}');
    `,
  },
  {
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
  },
  // What the example services keep. They are outside parties: their data don't go with a connector.
  {
    name: 'service records',
    sql: `
      CREATE TABLE service_records (
        service TEXT NOT NULL,
        id TEXT NOT NULL,
        record TEXT NOT NULL,
        PRIMARY KEY (service, id)
      );
      INSERT INTO service_records VALUES ${DEAL_ROWS.join(', ')};
    `,
  },
  // Applications let only a model of this name make dashboards, and new chats take the first one.
  {
    name: 'a practice model that makes dashboards',
    sql: "UPDATE catalogue SET name = 'DeepSeek V4.1 Flash' WHERE id = 'practice' AND name = 'Пробная модель'",
  },
  {
    name: 'what replaced files bring',
    sql: `
      -- None is left of a dataset that has gone with its file.
      CREATE TABLE dataset_versions (
        dataset_id TEXT NOT NULL REFERENCES datasets ON DELETE CASCADE,
        n INTEGER NOT NULL,
        content TEXT NOT NULL,
        PRIMARY KEY (dataset_id, n)
      );
      INSERT INTO dataset_versions SELECT id, 1, content FROM datasets WHERE content IS NOT NULL;
      ALTER TABLE datasets DROP COLUMN content;
      ALTER TABLE dashboards ADD COLUMN attention TEXT;
      ALTER TABLE dashboard_versions ADD COLUMN refresh TEXT;
    `,
  },
  // Signing in at a service now needs more than a yes, and services know people by their address.
  {
    name: 'signing in at services',
    sql: `
      DELETE FROM consent_requests;
      ALTER TABLE consent_requests ADD COLUMN begun TEXT NOT NULL DEFAULT '';
      UPDATE service_records SET service = (
        SELECT 'calendar of ' || email FROM people WHERE 'calendar of ' || people.id = service
      ) WHERE service IN (SELECT 'calendar of ' || id FROM people);
      INSERT INTO service_records VALUES ${TASK_ROWS.join(', ')};
    `,
  },
  {
    name: 'providers of models',
    sql: `
      CREATE TABLE providers (id TEXT PRIMARY KEY, name TEXT NOT NULL, enabled INTEGER NOT NULL);
      INSERT INTO providers VALUES ('${PRACTICE_PROVIDER.id}', '${PRACTICE_PROVIDER.name}', 1);
    `,
  },
  {
    name: 'python cells',
    sql: `
      CREATE TABLE kernel_cells (
        id TEXT PRIMARY KEY,
        person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
        thread_id TEXT NOT NULL,
        seq INTEGER NOT NULL,
        code TEXT NOT NULL,
        title TEXT,
        begun_ms INTEGER NOT NULL,
        status TEXT NOT NULL DEFAULT 'running',
        preview TEXT NOT NULL DEFAULT '',
        ms INTEGER,
        cpu_ms INTEGER NOT NULL DEFAULT 0,
        wake TEXT,
        -- Whether the chat's variables come back by running it again.
        kept INTEGER NOT NULL DEFAULT 0,
        UNIQUE (person_id, thread_id, seq)
      );
    `,
  },
];
