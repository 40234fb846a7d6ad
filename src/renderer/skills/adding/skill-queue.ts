import { useState } from 'react';
import type { SkillFolderRow } from '../../../shared/skill-row.ts';
import { toast } from '../../kit/toast-store.ts';
import { type AdminResult, mayBeDone } from '../../organisation/call-admin.ts';
import { useShown } from '../../state/use-shown.ts';
import { SESSION_GONE } from '../../wording/catalogue-refusals.ts';
import { buildBundle } from '../bundles/build-bundle.ts';
import { byBundle, type ChosenFile, isArchive, isSkillFile } from '../bundles/chosen-files.ts';
import { sendArchive, sendBundle } from './send-skill.ts';
import { type ScopeChoice, scopeBody } from './writable-scope.ts';

/** The files of one skill, or one archive. */
export interface SkillGroup {
  readonly id: number;
  /** What a person would call it: the archive, the skill's folder, or its only file. */
  readonly label: string;
  readonly files: readonly ChosenFile[];
}

interface SkillPlace {
  readonly scope: ScopeChoice;
  readonly folder: SkillFolderRow | null;
  readonly replace: boolean;
}

interface SentSkill {
  readonly group: SkillGroup;
  readonly ok: boolean;
  readonly message: string;
}

interface SkillQueue {
  readonly pending: readonly SkillGroup[];
  /** Of the latest sending. */
  readonly results: readonly SentSkill[];
  /** How many of how many have been sent; null while nothing is on its way. */
  readonly progress: { readonly sent: number; readonly all: number } | null;
  readonly add: (files: readonly ChosenFile[]) => void;
  readonly remove: (group: SkillGroup) => void;
  readonly send: (place: SkillPlace) => Promise<void>;
}

const REFUSED_TOAST_MS = 20_000;

/** What the person has chosen to add, until it is added. A sending goes on when the screen is left. */
export function useSkillQueue(onDone: () => void): SkillQueue {
  const [pending, setPending] = useState<readonly SkillGroup[]>([]);
  const [results, setResults] = useState<readonly SentSkill[]>([]);
  const [progress, setProgress] = useState<SkillQueue['progress']>(null);
  const isShown = useShown();

  const send = async (place: SkillPlace) => {
    const sent: SentSkill[] = [];
    let hasArrived = false;
    let sessionGone: AdminResult | null = null;
    for (const group of pending) {
      setProgress({ sent: sent.length, all: pending.length });
      // Nothing is sent on for whoever may sign in next.
      const result: AdminResult = sessionGone ?? (await sendOne(group, place));
      if (!result.ok && result.message === SESSION_GONE) sessionGone = result;
      else if (mayBeDone(result)) hasArrived = true;
      sent.push({ group, ok: result.ok, message: result.ok ? 'Добавлен' : result.message });
    }
    const added = new Set(sent.flatMap(({ group, ok }) => (ok ? [group] : [])));
    setProgress(null);
    setResults(sent);
    setPending((groups) => groups.filter((group) => !added.has(group)));
    // The screen to sign in is about to take the place of this one.
    if (!isShown.current || sessionGone) tellRefused(sent.filter(({ ok }) => !ok));
    if (hasArrived && !sessionGone) onDone();
  };

  return {
    ...{ pending, results, progress, send },
    add(files) {
      const refused = new Set(results.map(({ group }) => group));
      const added = byBundle(files).map(skillGroup);
      setPending((groups) => added.reduce((known, group) => withGroup(known, group, refused), groups));
    },
    remove: (removed) => setPending((groups) => groups.filter((group) => group !== removed)),
  };
}

let made = 0;

function skillGroup(files: readonly ChosenFile[]): SkillGroup {
  made += 1;
  const segments = mainPath(files).split('/');
  const isNamedItself = archiveIn(files) || mainFile(files)?.isClosedFolder;
  return { id: made, label: segments.at(isNamedItself ? -1 : -2) ?? segments.join(), files };
}

const mainFile = (files: readonly ChosenFile[]) => files.find(({ path }) => isSkillFile(path)) ?? files[0];
const mainPath = (files: readonly ChosenFile[]) => mainFile(files)?.path ?? '';

const archiveIn = ([first, ...others]: readonly ChosenFile[]) =>
  first && others.length === 0 && isArchive(first) ? first : null;

/** The same folder chosen again takes the place of the earlier choice: its files may have been mended since. */
function withGroup(
  groups: readonly SkillGroup[],
  added: SkillGroup,
  refused: ReadonlySet<SkillGroup>,
): readonly SkillGroup[] {
  const path = mainPath(added.files);
  // Without its folder one SKILL.md is called like any other.
  const isNameless = isSkillFile(path) && !path.includes('/');
  const at = groups.findIndex((group) => mainPath(group.files) === path && (!isNameless || refused.has(group)));
  return at === -1 ? [...groups, added] : groups.with(at, added);
}

async function sendOne({ files }: SkillGroup, { scope, folder, replace }: SkillPlace): Promise<AdminResult> {
  const archive = archiveIn(files);
  if (archive) {
    const area = scope.kind === 'group' ? scope.groupId : scope.kind;
    return sendArchive(archive, { area, folder: folder?.name ?? '', replace });
  }
  const bundle = await buildBundle(asSkillFile(files));
  return sendBundle(bundle, { scope: scopeBody(scope), ...(folder && { folderId: folder.id }), replace });
}

/** A text that was chosen by itself is the skill, whatever its name. */
function asSkillFile(files: readonly ChosenFile[]): readonly ChosenFile[] {
  const [file, ...others] = files;
  return file && others.length === 0 && /\.md$/i.test(file.path) ? [{ ...file, path: 'SKILL.md' }] : files;
}

function tellRefused(refused: readonly SentSkill[]): void {
  if (refused.length === 0) return;
  toast({
    variant: 'destructive',
    title: `Не добавлено: ${refused.map(({ group }) => group.label).join(', ')}`,
    description: [...new Set(refused.map(({ message }) => message))].join('. '),
    duration: REFUSED_TOAST_MS,
  });
}
