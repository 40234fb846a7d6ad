import { existsSync, renameSync } from 'node:fs';
import { z } from 'zod';
import { jsonObjectIn } from '../../../../shared/json-object-in.ts';
import { TASK_STATUSES } from '../../../../shared/task-board.ts';
import { writeFileAtomic } from '../../../data-folder/private-files.ts';
import { readIfPresent } from '../../../data-folder/read-if-present.ts';
import { setAside } from '../../../data-folder/stored-json.ts';
import type { Logger } from '../../../log/logger.ts';
import { type ScheduledTask, TASK_OUTCOMES } from '../scheduled-task.ts';
import { parseCron } from '../timing/cron-schedule.ts';

export interface TaskStore {
  /** Fails when the file is there and can't be used: it must not be written then. */
  load(): readonly ScheduledTask[];
  save(tasks: readonly ScheduledTask[]): void;
}

const UNREADABLE_SUFFIX = '.unreadable';

/** Loses nothing that it can't read: that is moved aside, or left alone when a newer version has written it. */
export function fileTaskStore(path: string, logger: Logger): TaskStore {
  return {
    load() {
      const text = readIfPresent(path);
      if (text === null) return [];
      const tasks = parseTasks(text);
      if (tasks === 'newer') throw new Error('The task store was written by a newer version');
      if (tasks === 'unreadable') {
        logger.error('tasks: the store is unreadable; moving it aside', { path });
        const aside = path + UNREADABLE_SUFFIX;
        if (existsSync(aside)) setAside(aside);
        renameSync(path, aside);
        return [];
      }
      return tasks;
    },
    save(tasks) {
      writeFileAtomic(path, serializeTasks(tasks));
    },
  };
}

const TASKS_SCHEMA_VERSION = 2;

/** One damaged record makes the whole file unreadable: it is kept aside, and nothing of it is lost unseen. */
function parseTasks(fileText: string): readonly ScheduledTask[] | 'unreadable' | 'newer' {
  const { schemaVersion, tasks } = jsonObjectIn(fileText) ?? {};
  if (typeof schemaVersion !== 'number' || !Array.isArray(tasks)) return 'unreadable';
  if (schemaVersion > TASKS_SCHEMA_VERSION) return 'newer';
  return tasksSchema.safeParse(tasks).data ?? 'unreadable';
}

function serializeTasks(tasks: readonly ScheduledTask[]): string {
  return `${JSON.stringify({ schemaVersion: TASKS_SCHEMA_VERSION, tasks }, null, 2)}\n`;
}

const text = z.string().min(1);
const moment = z.number();

const scheduleSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('once'), runAt: moment }),
  z.object({
    kind: z.literal('cron'),
    expression: text.refine((expression) => parseCron(expression).ok),
    everyMinutes: z.int().min(1).optional().catch(undefined),
  }),
]);

const runSchema = z.object({
  at: moment,
  outcome: z.enum(TASK_OUTCOMES),
  reason: z.string().optional().catch(undefined),
  late: z.literal(true).optional().catch(undefined),
});

/** The keys are written in this order. */
const taskSchema = z.object({
  id: text,
  sessionID: text,
  directory: text,
  modelID: text,
  title: text,
  prompt: text,
  schedule: scheduleSchema,
  status: z.enum(TASK_STATUSES),
  createdAt: moment,
  expiresAt: moment.nullable(),
  nextRunAt: moment.nullable(),
  lastRun: runSchema.nullable(),
  pausedFor: z.literal('sign-out').optional().catch(undefined),
  untold: z.literal(true).optional().catch(undefined),
});

const tasksSchema = z.array(taskSchema);
