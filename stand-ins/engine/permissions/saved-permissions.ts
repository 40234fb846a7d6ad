/*
 * Holds the lasting permissions in memory and mirrors them to one JSON file. The file is read
 * once, at creation; after that, lookups use the list in memory, and a change writes the whole
 * list anew.
 */
import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs';
import { dirname } from 'node:path';
import { z } from 'zod';
import { replaceFile } from '../../replace-file.ts';
import { identifier } from '../conversations/identifier.ts';
import { actionFor } from './permission-rules.ts';

const savedSchema = z.array(
  z.object({ id: z.string(), projectID: z.string(), action: z.string(), resource: z.string() }),
);

type SavedPermission = z.infer<typeof savedSchema>[number];

/** What a person allowed for good, kept over a restart. */
export interface SavedPermissions {
  of(projectID: string): readonly SavedPermission[];
  covers(projectID: string, permission: string, subject: string): boolean;
  add(projectID: string, permission: string, resources: readonly string[]): void;
  forget(id: string): boolean;
}

export function createSavedPermissions(file: string): SavedPermissions {
  let saved = read(file);
  const of = (projectID: string) => saved.filter((each) => each.projectID === projectID);
  // The file comes first: if writing throws, the list in memory stays as it was.
  const keep = (next: readonly SavedPermission[]) => {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    replaceFile(file, JSON.stringify(next));
    saved = next;
  };

  return {
    of,
    covers(projectID, permission, subject) {
      const rules = of(projectID).map(({ action, resource }) => ({
        permission: action,
        pattern: resource,
        action: 'allow' as const,
      }));
      return actionFor(rules, permission, subject) === 'allow';
    },
    add(projectID, permission, resources) {
      // Each resource gets its own id and can be forgotten alone; duplicates aren't merged.
      const added = resources.map((resource) => ({ id: identifier('per'), projectID, action: permission, resource }));
      keep([...saved, ...added]);
    },
    forget(id) {
      const left = saved.filter((each) => each.id !== id);
      // An unknown id leaves the file untouched.
      if (left.length === saved.length) return false;
      keep(left);
      return true;
    },
  };
}

/** A damaged file is kept aside: the next lasting yes would end what is left of it. */
function read(file: string): readonly SavedPermission[] {
  if (!existsSync(file)) return [];
  try {
    return savedSchema.parse(JSON.parse(readFileSync(file, 'utf8')));
  } catch {
    // The time in the name keeps copies from different moments apart.
    const aside = `${file}.damaged-${Date.now()}`;
    console.warn(`${file} can't be read and is kept as ${aside}`);
    renameSync(file, aside);
    return [];
  }
}
