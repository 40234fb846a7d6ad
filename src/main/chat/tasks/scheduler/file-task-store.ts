import { renameSync } from 'node:fs';
import { writeFileAtomic } from '../../../data-folder/private-files.ts';
import { readIfPresent } from '../../../data-folder/read-if-present.ts';
import type { Logger } from '../../../log/logger.ts';
import type { TaskStore } from './scheduler.ts';
import { parseTasks, serializeTasks } from './task-file.ts';

const UNREADABLE_SUFFIX = '.unreadable';

/** Never writes over what it can't read: that is moved aside, or left alone when a newer version has written it. */
export function fileTaskStore(path: string, logger: Logger): TaskStore {
  let isReadOnly = false;
  return {
    load() {
      const text = readIfPresent(path);
      if (text === null) return [];
      const tasks = parseTasks(text);
      if (tasks === 'newer') {
        isReadOnly = true;
        logger.error('tasks: the store was written by a newer version; leaving it untouched', { path });
        return [];
      }
      if (tasks === 'unreadable') {
        logger.error('tasks: the store is unreadable; moving it aside', { path });
        renameSync(path, path + UNREADABLE_SUFFIX);
        return [];
      }
      return tasks;
    },
    save(tasks) {
      if (isReadOnly) throw new Error('The task store is read-only');
      writeFileAtomic(path, serializeTasks(tasks));
    },
  };
}
