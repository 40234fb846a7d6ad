/** A skill that the server offers the person, as the skills screen lists it. */
export interface SkillRow {
  readonly id: string;
  readonly name: string;
  readonly description: string | null;
  readonly folder: { readonly id: string; readonly name: string; readonly scopeKey: string | null } | null;
  readonly enabled: boolean;
  readonly updatedAt: string | null;
  readonly scope: { readonly key: string; readonly name: string | null } | null;
  readonly author: { readonly name: string } | null;
  /** The id again when the record is the person's own and in force. */
  readonly ownId: string | null;
  /** Which of several records of one name counts. */
  readonly mark: 'shadows' | 'shadowed-by-mine' | 'shadowed-by-nearer' | null;
}

export interface SkillFolderRow {
  readonly id: string;
  readonly name: string;
  readonly scopeKey: string | null;
}

/** A skill that the engine has. */
export interface ProvisionedSkill {
  readonly name: string;
  readonly description: string | null;
}
