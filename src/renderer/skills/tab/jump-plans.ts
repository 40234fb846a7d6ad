import { groupBy } from '../../../shared/group-by.ts';
import type { SkillRow } from '../../../shared/skill-row.ts';
import { beaten } from '../row-state.ts';
import { matchesSkillQuery, passesFilter, type SkillFilter } from './screen-view.ts';

/** The way from a skill to the one of the same name that overrides it, or that it overrides. */
export interface JumpPlan {
  readonly targetId: string;
  /** All skills of the name. */
  readonly highlight: readonly string[];
  readonly openFolder: string | null;
  /** The filter or the search hides the target. */
  readonly clearFilter: boolean;
  readonly clearQuery: boolean;
}

interface Search {
  readonly query: string;
  readonly filter: SkillFilter;
}

/** By the ids of the skills that they start from. */
export function jumpPlans(rows: readonly SkillRow[], { query, filter }: Search): ReadonlyMap<string, JumpPlan> {
  const plans = new Map<string, JumpPlan>();
  for (const twins of groupBy(rows, ({ name }) => name).values()) {
    const highlight = twins.map(({ id }) => id);
    for (const row of twins) {
      const target = row.mark && twins.find((twin) => beaten(twin) !== beaten(row));
      if (!target) continue;
      plans.set(row.id, {
        ...{ targetId: target.id, highlight, openFolder: target.folder?.id ?? null },
        clearFilter: !passesFilter(target, filter),
        clearQuery: !matchesSkillQuery(target, query),
      });
    }
  }
  return plans;
}
