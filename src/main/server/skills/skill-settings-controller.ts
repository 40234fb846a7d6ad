import type { SkillBundleView } from '../../../contract/skill-bundle.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { SkillFolderRow, SkillRow } from '../../../shared/skill-row.ts';
import type { Logger } from '../../log/logger.ts';
import { type BoxSkillsReader, BUNDLE_WITHHELD } from './box-skills-reader.ts';
import { shelfRows } from './shelf-rows.ts';
import type { SkillPrefsSync } from './skill-prefs.ts';

export interface SkillSettingsDeps {
  readonly reader: Omit<BoxSkillsReader, 'list' | 'listOffered'>;
  readonly prefs: SkillPrefsSync;
  /** Takes the names of the skills that the engine is to go without. */
  readonly offline: { set(names: readonly string[]): void };
  /** Brings the engine the skills that are switched on. */
  reprovision(): Promise<void>;
  readonly logger: Logger;
}

/** What the screen of the skills and the composer's menu ask for. */
export class SkillSettingsController {
  readonly #deps: SkillSettingsDeps;
  /** As the server has told them last. */
  #rows: readonly SkillRow[] = [];

  constructor(deps: SkillSettingsDeps) {
    this.#deps = deps;
  }

  async list(): Promise<Result<readonly SkillRow[]>> {
    await this.#deps.prefs.refresh();
    const rows = await this.placements();
    return rows.ok ? this.#take(rows.value) : rows;
  }

  #take(rows: readonly SkillRow[]): Result<readonly SkillRow[]> {
    this.#rows = rows;
    this.#deps.offline.set(namesSwitchedOff(rows));
    return success(rows);
  }

  /** The rows as they are known here: the choices aren't exchanged with the server. */
  placements(): Promise<Result<readonly SkillRow[]>> {
    const { reader, prefs } = this.#deps;
    return answered(async () => {
      const [shelf, folders] = await Promise.all([reader.shelf(), reader.folderNames()]);
      const disabled = new Set(prefs.disabled());
      return shelfRows(
        shelf.map((record) => ({ ...record, enabled: !disabled.has(record.id) })),
        (id) => folders.get(id) ?? null,
      );
    });
  }

  setEnabled({ id, enabled }: { readonly id: string; readonly enabled: boolean }) {
    return this.setManyEnabled({ ids: [id], enabled });
  }

  /** Fails when the choice can't be stored on this device. */
  async setManyEnabled({ ids, enabled }: { readonly ids: readonly string[]; readonly enabled: boolean }) {
    const { prefs } = this.#deps;
    const others = prefs.disabled().filter((id) => !ids.includes(id));
    await prefs.setDisabled(enabled ? others : [...others, ...ids]);
    const rows = await this.list();
    if (rows.ok || this.#rows.length === 0) return rows;
    // The choice is stored, whether or not the server can be asked now.
    return this.#take(this.#rows.map((row) => (ids.includes(row.id) ? { ...row, enabled } : row)));
  }

  /** Lets the engine work with the present choices. */
  async apply(): Promise<Result<null>> {
    const { logger } = this.#deps;
    try {
      await this.#deps.reprovision();
      return success(null);
    } catch (error) {
      const reason = messageOf(error);
      logger.warn(`Could not re-provision skills: ${reason}`);
      return refusal(reason);
    }
  }

  async bundleOf(name: string): Promise<Result<SkillBundleView>> {
    const bundle = await this.#deps.reader.fetchBundle(name);
    if (bundle === 'later') return refusal(BUNDLE_WITHHELD);
    return bundle ? success(bundle) : refusal('У этого навыка нет содержимого');
  }

  async bundleById(id: string): Promise<Result<SkillBundleView>> {
    const bundle = await this.#deps.reader.fetchBundleById(id);
    if (!bundle.ok) return bundle;
    return bundle.value ? success(bundle.value) : refusal('У этой записи нет содержимого');
  }

  folders(): Promise<Result<readonly SkillFolderRow[]>> {
    return answered(() => this.#deps.reader.folders());
  }
}

async function answered<Value>(read: () => Promise<Value>): Promise<Result<Value>> {
  try {
    return success(await read());
  } catch (error) {
    return refusal(messageOf(error));
  }
}

/** A skill stays as long as one record of its name is on. */
function namesSwitchedOff(rows: readonly SkillRow[]): readonly string[] {
  const on = new Set(rows.filter(({ enabled }) => enabled).map(({ name }) => name));
  return [...new Set(rows.map(({ name }) => name))].filter((name) => !on.has(name));
}
