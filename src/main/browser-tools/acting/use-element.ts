import type { CursorStep } from '../../../shared/cursor-step.ts';
import type { PageLink } from '../../browser/agent/page-link.ts';
import { pause } from '../../time/clock.ts';
import { type DescribedItem, markOf } from '../reading/accessible-items.ts';
import { readItems } from '../reading/page-fields.ts';
import { type ActedPage, arriveOnPage } from './acted-page.ts';
import { performSteps } from './perform-steps.ts';

/** A plain field answers at once, and its suggestions come a moment later. */
const FIELD_SETTLE_MS = 200;

/** Why a field can't be filled in, in words for the model. */
export class FieldRefused extends Error {}

/** One step of the cursor on the element with this mark. What covers it is closed first. */
export async function useElement(
  page: ActedPage,
  mark: string,
  { primitive, params = {} }: CursorStep,
  { isPlain = false }: { readonly isPlain?: boolean } = {},
): Promise<void> {
  const { link, done } = page;
  const step = { primitive, target: { pax: mark }, params };
  const { steps, lines, error } = await link.bridge('targets', { steps: [step] });
  if (error) throw new FieldRefused(error.why);
  done.push(...lines.flatMap((line) => (line?.startsWith('✕') ? line : [])));
  const performance = await performSteps(page, steps);
  if (performance === 'missed') throw new FieldRefused('поле пропало со страницы');
  if (performance === 'left') await arriveOnPage(page);
  // The page's own timers hardly run in a tab that nobody sees.
  else if (isPlain) await pause(FIELD_SETTLE_MS, page.signal);
  else await link.bridge('settle', {});
}

/** What these are now. Some may have gone. */
export const reread = (link: PageLink, items: readonly DescribedItem[]) =>
  readItems(link, items.map(({ element }) => `[data-pax="${markOf(element)}"]`).join());
