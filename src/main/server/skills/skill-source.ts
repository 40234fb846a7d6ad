import type { SkillBundleView } from '../../../contract/skill-bundle.ts';

/** A skill that the server offers the person. */
export interface OfferedSkill {
  readonly name: string;
  /** Tells a skill that was replaced under the same name. */
  readonly contentHash: string | null;
  /** Whether it is one of Orvanta's own, as far as the server says. */
  readonly orvanta?: boolean;
}

/** Null when there is nothing that can be used; "later" when the server doesn't say now. */
export type FetchedBundle = SkillBundleView | null | 'later';

/** Where the engine's skills come from. */
export interface SkillSource {
  /** Fails when the list can't be had; that is never an empty one. */
  listOffered(): Promise<readonly OfferedSkill[]>;
  fetchBundle(name: string): Promise<FetchedBundle>;
}
