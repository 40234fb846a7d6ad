import type { Result } from './result.ts';

/** Word has switches of its own. */
export const OFFICE_APPLICATIONS = ['excel', 'powerpoint'] as const;
export type OfficeApplication = (typeof OFFICE_APPLICATIONS)[number];

export interface OfficeAddinStatus {
  readonly state: 'unavailable' | 'not_installed' | 'off' | 'on' | 'disabled_by_word' | 'blocked_by_policy';
  /** The program starts with Orvanta's add-in. */
  readonly registered: boolean;
  /** What the person may do about it. */
  readonly message: string;
}

/** Who makes the add-on that lets the agent into Blender. */
export const BLENDER_ADDON_MAKER = 'Blender Lab';

export interface BlenderStatus {
  readonly state:
    | 'unavailable'
    | 'not_checked'
    | 'not_found'
    | 'version_too_old'
    | 'addon_missing'
    | 'online_access_needed'
    | 'off'
    | 'connected'
    | 'no_connection';
  readonly enabled: boolean;
  readonly message: string;
  /** Confirmed by asking Blender itself. */
  readonly verified: boolean;
  /** Of a missing add-on: this build knows nowhere to download it from. */
  readonly installByHand?: true;
}

export type BlenderSwitch = BlenderStatus | Extract<Result<never>, { ok: false }>;

/** One cell or a range of them, such as "B2" or "$A$1:C10". */
export const CELL_RANGE = /^\$?[A-Z]{1,3}\$?\d{1,7}(?::\$?[A-Z]{1,3}\$?\d{1,7})?$/i;

/** A place in an open workbook that an answer points to. */
export interface CellLink {
  readonly book: string;
  readonly sheet: string;
  readonly range: string;
}
