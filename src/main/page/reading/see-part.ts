/*
 * Connects the page-reading functions to the commands the agent can send, and publishes two
 * element lookups for other scripts in the page. Most commands go straight to a function of a
 * neighbouring module, which receives the command's arguments as they are. The lookups live in the
 * page global OrvantaSee, which also serves as the sign that the part is already installed.
 */
import type { PageSpirit } from '../../page-commands/page-commands.ts';
import { definePageGlobal, pageGlobal } from '../runtime/page-globals.ts';
import { showCommands } from './command-bars.ts';
import { markPlainClickables } from './element-kinds.ts';
import { elementNumbers, elementOf } from './element-numbers.ts';
import { markFieldCandidates, numberFields } from './field-candidates.ts';
import { findInPage } from './find-in-page.ts';
import { whyHidden } from './hidden-blocks.ts';
import { linkOverview } from './link-overview.ts';
import { look } from './look.ts';
import { needsMore } from './more-content.ts';
import { isMenuOpen, listMenu } from './open-menus.ts';
import { listChanges, noteBaseline } from './page-changes.ts';
import { showTable } from './page-tables.ts';
import { readPage } from './read-page.ts';
import { resolveTargets } from './targets.ts';
import { elementByText } from './text-target.ts';
import { watchPage } from './watch.ts';

/** How the agent reads a page. */
export function seePart(spirit: PageSpirit): void {
  // A second run in the same document stops here, so the global and the commands of the first run
  // stay in place.
  if (pageGlobal('OrvantaSee')) return;
  definePageGlobal('OrvantaSee', {
    byRef(ref) {
      const element = elementOf(ref);
      // elementOf answers with a string when it has no element to give. Callers of byRef get null
      // for that, so they needn't tell strings from elements.
      return typeof element === 'string' ? null : element;
    },
    textEl(spec) {
      const found = elementByText(spec);
      // A text match that is hidden counts as no match, so a caller is not handed an element the
      // person can't see.
      return found && !found.hidden ? found.element : null;
    },
  });
  // Both parts are given because a page can change its address through the history API without
  // loading a new document.
  spirit.command('docKey', () => ({ doc: elementNumbers().doc, url: location.href }));
  spirit.command('look', look);
  spirit.command('links', linkOverview);
  spirit.command('find', findInPage);
  spirit.command('targets', resolveTargets);
  spirit.command('fieldIds', numberFields);
  spirit.command('fieldCands', markFieldCandidates);
  spirit.command('pcands', markPlainClickables);
  spirit.command('why', whyHidden);
  spirit.command('baseline', noteBaseline);
  spirit.command('changes', listChanges);
  spirit.command('watch', watchPage);
  spirit.command('table', showTable);
  spirit.command('commands', showCommands);
  spirit.command('menuItems', listMenu);
  spirit.command('menuOpen', isMenuOpen);
  spirit.command('read', readPage);
  spirit.command('needsMore', needsMore);
  spirit.command('contentType', () => document.contentType);
}
