import type { ConfigMismatch } from '../../engine/configuration/config-mismatch.ts';
import { blockedReason } from './blocked-reasons.ts';
import { weakeningOf } from './weakenings.ts';

type FolderVerdict =
  | { readonly kind: 'clear' }
  | { readonly kind: 'blocked'; readonly reasons: readonly string[] }
  /** `state` names the rules that the person would agree to: other rules are another state. */
  | { readonly kind: 'consent'; readonly weakenings: readonly string[]; readonly state: string };

/** In a chat's own folder every change is the agent's work, and nobody is asked to agree to it. */
export function folderVerdict(
  mismatches: readonly ConfigMismatch[],
  { ownFolder }: { readonly ownFolder: boolean },
): FolderVerdict {
  if (mismatches.length === 0) return { kind: 'clear' };
  const blocking = mismatches.filter((mismatch) => ownFolder || weakeningOf(mismatch) === null);
  if (blocking.length > 0) return { kind: 'blocked', reasons: blocking.map(blockedReason) };
  return {
    kind: 'consent',
    weakenings: mismatches.flatMap((mismatch) => weakeningOf(mismatch) ?? []),
    state: mismatches
      .map(({ key, actual }) => `${key}=${actual}`)
      .sort()
      .join('\n'),
  };
}
