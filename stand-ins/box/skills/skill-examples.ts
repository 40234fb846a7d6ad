/*
 * Fills a box with example skills through the same reading and saving as an upload, so an example
 * must meet the upload's rules. `addSkillExamples` sets up folders first, since the skills placed
 * in them need the folders' ids, and then skills for the box, for a group and for one person. The
 * other two functions each add a single skill on top, and all three end in `addSkill`.
 */
import type { SkillReference } from '../../../src/contract/skill-bundle.ts';
import type { BoxParts, ExamplePeople } from '../box-parts.ts';
import { groupsOf } from '../groups/membership.ts';
import businessLetter from './examples/business-letter/SKILL.md?raw';
import contractChecklist from './examples/contract-review/checklist.md?raw';
import contractReview from './examples/contract-review/SKILL.md?raw';
import { chartCards } from './examples/dashboard/chart-cards.ts';
import dashboard from './examples/dashboard/SKILL.md?raw';
import groupSummary from './examples/document-summary/marketing-version.md?raw';
import ownSummary from './examples/document-summary/my-version.md?raw';
import documentSummary from './examples/document-summary/SKILL.md?raw';
import meetingMinutes from './examples/meeting-minutes/SKILL.md?raw';
import minutesTemplate from './examples/meeting-minutes/template.md?raw';
import pressRelease from './examples/press-release/SKILL.md?raw';
import tableCheck from './examples/table-check/SKILL.md?raw';
import { readSkillUpload } from './skill-archive.ts';
import { openSkillFolders, type SkillPlace, saveSkill } from './skill-catalogue.ts';

/** Skills for office work; the member has a version of one of them on their own shelf, and has switched one off. */
export function addSkillExamples(parts: BoxParts, { member, administrator }: ExamplePeople): void {
  const { database } = parts;
  const box: SkillPlace = { scope: { kind: 'box' } };
  // Adds a folder on every call without looking for one of that name, so it is called once for
  // each folder and the place is reused.
  const inFolder = (name: string): SkillPlace => {
    const folder = openSkillFolders(database).add({ name, enabled: true, ...box, details: null }, administrator.id);
    return { ...box, folderId: folder.id };
  };
  // Unless told otherwise, the administrator is the author and there are no reference files.
  const add = (skillMd: string, place: SkillPlace, authorId = administrator.id, references: SkillReference[] = []) =>
    addSkill(parts, skillMd, place, authorId, references);

  const documents = inFolder('Документы');
  const talks = inFolder('Переписка и встречи');
  add(contractReview, documents, administrator.id, [{ path: 'checklist.md', content: contractChecklist }]);
  add(documentSummary, documents);
  const unwanted = add(businessLetter, talks);
  // The choice is kept as a JSON list of record ids, the form that `switchedOff` parses, which is
  // why `add` hands back the id.
  database.run('INSERT INTO skill_choices VALUES (?, ?)', member.id, JSON.stringify([unwanted]));
  add(meetingMinutes, talks, administrator.id, [{ path: 'template.md', content: minutesTemplate }]);
  add(tableCheck, box);
  // Only the first group counts; for a member without groups this example is left out.
  const [group] = groupsOf(database, member.id);
  if (group) add(pressRelease, { scope: { kind: 'group', groupId: group.id } });
  // `saveSkill` looks for an earlier skill within the same scope only, so this becomes a record of
  // its own beside the box's.
  add(ownSummary, { scope: { kind: 'personal', ownerUserId: member.id } }, member.id);
}

/** How to make dashboards, with a card for most types of charts. */
export function addDashboardSkill(parts: BoxParts, { administrator }: ExamplePeople): void {
  addSkill(parts, dashboard, { scope: { kind: 'box' } }, administrator.id, chartCards());
}

/** The department of the member has a version, too, of what they and the organisation have under that name. */
export function addGroupSummary(parts: BoxParts, { member, administrator }: ExamplePeople): void {
  const [group] = groupsOf(parts.database, member.id);
  if (group) addSkill(parts, groupSummary, { scope: { kind: 'group', groupId: group.id } }, administrator.id, []);
}

function addSkill(
  parts: BoxParts,
  skillMd: string,
  place: SkillPlace,
  authorId: string,
  references: SkillReference[],
): string {
  const upload = readSkillUpload({ skillMd, references });
  // A rejected example stops the set-up with its reasons, instead of leaving a box that quietly
  // lacks a skill.
  if (!upload.ok) throw new Error(`An example is no skill: ${JSON.stringify(upload.rejected)}`);
  return saveSkill(parts, upload.skill, place, authorId).skill.id;
}
