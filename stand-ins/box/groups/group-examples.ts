import type { GroupMembership } from '../../../src/contract/groups.ts';
import { MANAGER } from '../accounts/first-accounts.ts';
import { unknownPassword } from '../accounts/password.ts';
import type { BoxParts, ExamplePeople } from '../box-parts.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { setMember } from './membership.ts';

/** Two groups with two more people; one of them can't sign in until an administrator gives him a password. */
export function addGroupExamples({ database }: BoxParts, { member, administrator }: ExamplePeople): void {
  const colleague = (email: string, name: string) => {
    database.run(
      'INSERT OR IGNORE INTO people (id, email, name, password_hash, created_ms) VALUES (?, ?, ?, ?, ?)',
      newIdentifier(),
      email,
      name,
      unknownPassword(),
      Date.now(),
    );
    return database.first<{ id: string }>('SELECT id FROM people WHERE email = ?', email)!.id;
  };
  const group = (name: string, members: readonly GroupMembership[]) => {
    const groupId = newIdentifier();
    database.run('INSERT INTO groups VALUES (?, ?, ?)', groupId, name, Date.now());
    for (const { userId: personId, level } of members) {
      setMember(database, { groupId, personId, level }, administrator.id);
    }
  };
  const marina = colleague(MANAGER.email, MANAGER.name);
  const timur = colleague('timur@orvanta.test', 'Тимур Ахметов');
  group('Маркетинг', [
    { userId: marina, level: 'manager' },
    { userId: member.id, level: 'member' },
  ]);
  group('Аналитика', [
    { userId: timur, level: 'manager' },
    { userId: marina, level: 'member' },
  ]);
}

/** One that nobody has joined yet. */
export function addEmptyGroup({ database }: BoxParts): void {
  const name = 'Кадры';
  if (database.first('SELECT 1 FROM groups WHERE name = ?', name)) return;
  database.run('INSERT INTO groups VALUES (?, ?, ?)', newIdentifier(), name, Date.now());
}
