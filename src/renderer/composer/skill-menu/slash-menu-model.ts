import type { ReactNode } from 'react';
import type { SkillRow } from '../../../shared/skill-row.ts';
import { rowState } from '../../skills/row-state.ts';
import type { ComposerSkill } from '../../skills/skill-mentions.ts';
import { readOnce } from '../../state/unchanged.ts';

/** An entry of a menu of skills. */
export type SkillMenuItem = ReadySkill | WaitingSkill;

/** The engine has it. */
interface ReadySkill extends ComposerSkill {
  readonly state: 'ready';
}

/** It can be switched on, or is on its way to the engine. */
interface WaitingSkill extends Pick<ComposerSkill, 'name' | 'description'> {
  readonly state: 'off' | 'pending';
  readonly recordId: string;
}

/** The preset that a chat began with, as far as its skills go. */
export interface SkillPreset {
  readonly title: string;
  readonly icon: ReactNode;
  /** By name, in the preset's own order. */
  readonly skills: readonly string[];
}

export interface SkillMenuModel {
  readonly preset: (Pick<SkillPreset, 'title' | 'icon'> & { readonly entries: readonly SkillMenuItem[] }) | null;
  readonly rest: readonly ComposerSkill[];
}

/** Those whose name holds the query come before those whose description does. */
function matchSkills<Skill extends Pick<ComposerSkill, 'name' | 'description'>>(
  skills: readonly Skill[],
  query: string,
): readonly Skill[] {
  const wanted = query.trim().toLowerCase();
  if (wanted === '') return skills;
  const named = skills.filter(({ name }) => name.toLowerCase().includes(wanted));
  const described = skills.filter(({ description }) => description?.toLowerCase().includes(wanted));
  return [...new Set([...named, ...described])];
}

const { compare } = new Intl.Collator('ru');

/** Folder by folder, each one's in the order given, and then those that lie in none. */
export function inMenuOrder(skills: readonly ComposerSkill[]): readonly ComposerSkill[] {
  return skills.toSorted(({ folder: a }, { folder: b }) => {
    if (!a || !b) return Number(!a) - Number(!b);
    return a.id === b.id ? 0 : compare(a.name, b.name) || (a.id < b.id ? -1 : 1);
  });
}

interface SlashMenuInput {
  readonly skills: readonly ComposerSkill[];
  /** Every skill that the person can see, also those that are off. */
  readonly shelf: readonly SkillRow[];
  /** The records that are being switched on. */
  readonly enabling: ReadonlySet<string>;
  readonly preset: SkillPreset | null;
}

export function slashMenu({ preset, ...input }: SlashMenuInput, query: string): SkillMenuModel {
  const entries = preset?.skills.flatMap((name) => presetEntry(name, input) ?? []) ?? [];
  const matching = matchSkills(entries, query);
  const inPreset = new Set(entries.map(({ name }) => name));
  const rest = input.skills.filter(({ name }) => !inPreset.has(name));
  return {
    preset: preset && matching.length > 0 ? { title: preset.title, icon: preset.icon, entries: matching } : null,
    rest: inMenuOrder(matchSkills(rest, query)),
  };
}

/** Null for a skill that the person doesn't have, and for one that was switched on elsewhere and is on its way. */
export function presetEntry(
  wanted: string,
  { skills, shelf, enabling }: Omit<SlashMenuInput, 'preset'>,
): SkillMenuItem | null {
  const running = skills.find(({ name }) => name === wanted);
  if (running) return readyItem(running);
  const twins = shelf.filter((row) => row.name === wanted && rowState(row) !== 'blocked');
  const coming = twins.find(({ id }) => enabling.has(id));
  if (coming) return waitingItem(coming, 'pending');
  const off = twins.every((row) => rowState(row) === 'off') ? twins[0] : undefined;
  return off ? waitingItem(off, 'off') : null;
}

/** The same entry each time: its row isn't drawn again while the query grows. */
const readyItem = readOnce((skill: ComposerSkill): ReadySkill => ({ ...skill, state: 'ready' }));

function waitingItem({ id, name, description }: SkillRow, state: WaitingSkill['state']): WaitingSkill {
  return { name, description, state, recordId: id };
}

/** All entries, from the top down. */
export function menuItems({ preset, rest }: SkillMenuModel): readonly SkillMenuItem[] {
  return [...(preset?.entries ?? []), ...rest.map(readyItem)];
}
