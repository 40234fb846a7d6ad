import type { ScopeRef } from '../../../contract/scopes.ts';
import type { SkillBundleContent } from '../../../contract/skill-bundle.ts';
import { shownName } from '../../../shared/hidden-characters.ts';
import type { Result } from '../../../shared/result.ts';
import { type AdminResult, callAdmin, notSent } from '../../organisation/call-admin.ts';
import type { ChosenFile } from '../bundles/chosen-files.ts';

interface BundlePlace {
  readonly scope: ScopeRef;
  readonly folderId?: string;
  /** Whether a skill of the same name gives way. */
  readonly replace?: boolean;
}

/** What was made of a folder goes to the server; a folder that is no skill is refused without it. */
export async function sendBundle(bundle: Result<SkillBundleContent>, place: BundlePlace): Promise<AdminResult> {
  return bundle.ok ? callAdmin('skillUpload', { body: { ...bundle.value, ...place } }) : notSent(bundle.reason);
}

interface ArchivePlace {
  /** A department's id, or "personal" or "box". */
  readonly area: string;
  /** By its name; the server makes it where there is none. */
  readonly folder: string;
  readonly replace: boolean;
}

export async function sendArchive(archive: ChosenFile, { area, folder, replace }: ArchivePlace): Promise<AdminResult> {
  const bytes = await archive.read().catch(() => null);
  if (!bytes) {
    return notSent(
      `Не удалось прочитать файл ${shownName(archive.name)} — проверьте, что он доступен, и выберите его снова`,
    );
  }
  const query = { area, ...(folder !== '' && { folder }), ...(replace && { replace: 'true' }) };
  return callAdmin('skillArchiveUpload', { bytes, query });
}
