/*
 * Fills a box with example data, one subject after another. Each subject pairs a name with a
 * function that adds its rows, and a row in the box table marks the subject as added, so that a
 * second call passes it by. Order matters: the file examples look for a chat of the member, so
 * threads come before files.
 */
import { addManyPeople } from './accounts/many-people.ts';
import type { Person } from './accounts/sessions.ts';
import type { BoxParts, ExamplePeople } from './box-parts.ts';
import { addConnectionExamples, addConnectorExamples, addConnectorStates } from './connectors/connector-examples.ts';
import { addAdministratorSales, addDashboardExamples, addManySales } from './dashboards/dashboard-examples.ts';
import { addGalleryExamples } from './dashboards/gallery-examples.ts';
import { addFileExamples } from './files/file-examples.ts';
import { addEmptyGroup, addGroupExamples } from './groups/group-examples.ts';
import { addChatModelExamples, addModelExamples, addOffProvider } from './models/model-examples.ts';
import { addPresetExamples } from './presets/preset-examples.ts';
import { addDashboardSkill, addGroupSummary, addSkillExamples } from './skills/skill-examples.ts';
import { addManyChats, addThreadExamples } from './threads/thread-examples.ts';

/** What a new box has for people to try out, subject by subject. */
const EXAMPLES: Readonly<Record<string, (parts: BoxParts, people: ExamplePeople) => void>> = {
  groups: addGroupExamples,
  skills: addSkillExamples,
  connectors: addConnectorExamples,
  connections: addConnectionExamples,
  models: addModelExamples,
  'chat models': addChatModelExamples,
  presets: addPresetExamples,
  threads: addThreadExamples,
  files: addFileExamples,
  gallery: addGalleryExamples,
  dashboards: addDashboardExamples,
  'sales of the administrator': addAdministratorSales,
  'dashboard skill': addDashboardSkill,
  'an empty group': addEmptyGroup,
  'a name on three shelves': addGroupSummary,
  'connectors in each state': addConnectorStates,
  'a provider that is off': addOffProvider,
};

/** What is added only when it is wanted, in such numbers. */
export interface ManyExamples {
  /**
   * Zero leaves the subject out, and the same holds for the two counts below.
   */
  readonly manyChats: number;
  readonly manySales: number;
  readonly manyPeople: number;
}

/** Each subject's examples come once: what people have deleted stays away. */
export function addExamples(parts: BoxParts, { manyChats, manySales, manyPeople }: ManyExamples): void {
  const { database } = parts;
  const withRole = (role: Person['role']) =>
    database.first<Person>('SELECT id, email, name, role FROM people WHERE role = ? ORDER BY rowid', role);
  // The first row of each role by rowid receives the examples. When either is absent nothing is
  // added or marked, so a later call can still do it.
  const [member, administrator] = [withRole('member'), withRole('admin')];
  if (!member || !administrator) return;
  const examples = {
    ...EXAMPLES,
    ...(manyChats > 0 && {
      'many chats': (box: BoxParts, people: ExamplePeople) => addManyChats(box, people, manyChats),
    }),
    ...(manySales > 0 && {
      // The count is part of the name and so of the mark: after 500 sales another call with 500
      // adds nothing, while one with 800 counts as a new subject. The chats have a fixed name, so
      // a different count adds none later.
      [`${manySales} sales`]: (box: BoxParts, people: ExamplePeople) => addManySales(box, people, manySales),
    }),
    ...(manyPeople > 0 && { [`${manyPeople} people`]: (box: BoxParts) => addManyPeople(box, manyPeople) }),
  };
  for (const [subject, add] of Object.entries(examples)) {
    // Mark and examples share one atomic step, so that a subject whose function throws isn't left
    // marked as added.
    database.atomically(() => {
      const isNew = database.run('INSERT OR IGNORE INTO box VALUES (?, ?)', `examples of ${subject}`, 'added') > 0;
      if (isNew) add(parts, { member, administrator });
    });
  }
}
