import type { SkillFolderRow } from '../../../shared/skill-row.ts';
import type { Preselected, WritableScope } from './writable-scope.ts';

interface AddSkillScreenProps {
  readonly writable: readonly WritableScope[];
  readonly folders: readonly SkillFolderRow[];
  readonly preselected: Preselected | null;
  readonly onDone: () => void;
  readonly onBack: () => void;
  readonly onFolderAdded: (folder: SkillFolderRow) => void;
  readonly onFoldersStale: () => void;
}

export function AddSkillScreen(_props: AddSkillScreenProps) {
  return null;
}
