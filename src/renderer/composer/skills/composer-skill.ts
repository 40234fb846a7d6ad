import type { ProvisionedSkill } from '../../../shared/skill-row.ts';

/** A skill that a message can name: the engine has it. */
export interface ComposerSkill extends ProvisionedSkill {
  readonly folder?: { readonly id: string; readonly name: string } | null;
  /** Whose it is, such as «личный». */
  readonly area?: string | null;
}
