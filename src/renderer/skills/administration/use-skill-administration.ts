import { useEffect, useRef, useState } from 'react';
import type { PickerOption } from '../../kit/option-picker.tsx';
import {
  type CatalogRecord,
  type FolderRecord,
  type GroupRecord,
  type RecordScope,
  readCatalog,
  readFolders,
  readGroups,
  readUsers,
  type UserRecord,
} from '../../organisation/catalogue-records.ts';
import type { GrantsLoad } from '../../organisation/grants.ts';
import type { OwnGroup } from '../../organisation/person.ts';
import { PERSONAL_SCOPE_OPTION, scopeLabel, scopeOptions } from '../../organisation/record-scope.ts';
import { type AdminChanges, useAdminChanges } from '../../organisation/use-admin-changes.ts';
import { type AdminList, useAdminList } from '../../organisation/use-admin-list.ts';
import { useGrants } from '../../organisation/use-grants.ts';

/** Something that isn't done without asking. */
interface Question {
  readonly title: string;
  readonly body: string;
  readonly confirmLabel: string;
  readonly destructive?: boolean;
  readonly step: () => unknown;
}

/** What the sections of the tab share: the server's lists, the way to change them, and the question before it. */
export interface SkillAdministration {
  /** Without the departments every skill of theirs would seem to be nobody's for a moment. */
  readonly isReady: boolean;
  readonly skills: AdminList<readonly CatalogRecord[]>;
  readonly folders: AdminList<readonly FolderRecord[]>;
  readonly people: readonly UserRecord[];
  readonly departments: readonly GroupRecord[];
  /** False for whoever isn't told how many people a department has. */
  readonly knowsMembers: boolean;
  readonly grantsOf: (skillId: string) => GrantsLoad;
  readonly changes: AdminChanges;
  readonly question: Question | null;
  readonly ask: (question: Question | null) => void;
  readonly scopeName: (scope: RecordScope) => string;
  /** Where a record may be moved to, with the place where it is. */
  readonly optionsFor: (record: CatalogRecord | FolderRecord) => readonly PickerOption[];
}

export function useSkillAdministration(ownGroups: readonly OwnGroup[]): SkillAdministration {
  const skills = useAdminList('skillsList', readSkills);
  const folders = useAdminList('skillFoldersList', readFolders);
  const users = useAdminList('usersList', readUsers);
  const groups = useAdminList('groupsList', readGroups);
  const changes = useAdminChanges(() => Promise.all([skills.reread(), folders.reread()]));
  const grantsOf = useGrants('skillGrants', skills.value);
  const [question, ask] = useState<Question | null>(null);

  const readFor = useRef(ownGroups);
  useEffect(() => {
    if (readFor.current === ownGroups) return;
    readFor.current = ownGroups;
    for (const { reread } of [skills, folders, users, groups]) void reread();
  }, [ownGroups, skills, folders, users, groups]);

  // Only administrators are told of all departments, and how many people are there.
  const departments: readonly GroupRecord[] =
    groups.value ?? ownGroups.map(({ id, name }) => ({ id, name, members: 0 }));
  const people = users.value ?? [];
  const options = scopeOptions(departments).map((option): PickerOption => {
    const department = groups.value?.find(({ id }) => id === option.value);
    return department ? { ...option, hint: `человек в отделе: ${department.members}` } : option;
  });
  return {
    ...{ skills, folders, people, departments, changes, grantsOf, question, ask },
    isReady: groups.value !== null || groups.failure !== null,
    knowsMembers: groups.value !== null,
    scopeName: (scope) => scopeLabel(scope, departments, people),
    optionsFor: ({ scope }) =>
      scope.kind === 'personal' ? [{ value: PERSONAL_SCOPE_OPTION, label: 'Личная полка' }, ...options] : options,
  };
}

const readSkills = (body: unknown) => readCatalog(body, 'skills');
