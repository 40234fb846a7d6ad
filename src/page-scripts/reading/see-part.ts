/*
 * Connects the page's reading functions to the commands of the runtime it is given, and offers two
 * element lookups as a page global. Each command name leads to one function, mostly imported from
 * its neighbours, so a renamed command must change here and wherever it is called.
 */
import type { PageRuntime } from '../commands/page-commands.ts';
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
import { endWatch, watchPage } from './watch.ts';

/** How the agent reads a page. */
export function seePart(runtime: PageRuntime): void {
  // The global doubles as the mark that this part is set up: a second run in the same page returns
  // before any command is registered again.
  if (pageGlobal('OrvantaSee')) return;
  definePageGlobal('OrvantaSee', {
    byRef(ref) {
      const element = elementOf(ref);
      // A string from `elementOf` stands for no element, and callers of the global get null
      // instead.
      return typeof element === 'string' ? null : element;
    },
    textEl(spec) {
      const found = elementByText(spec);
      // A match that is only hidden counts as none here.
      return found && !found.hidden ? found.element : null;
    },
  });
  // Tells the document's key together with its current address, both read anew at each call.
  runtime.command('docKey', () => ({ doc: elementNumbers().doc, url: location.href }));
  runtime.command('look', look);
  runtime.command('links', linkOverview);
  runtime.command('find', findInPage);
  runtime.command('targets', resolveTargets);
  runtime.command('fieldIds', numberFields);
  runtime.command('fieldCands', markFieldCandidates);
  runtime.command('pcands', markPlainClickables);
  runtime.command('why', whyHidden);
  runtime.command('baseline', noteBaseline);
  runtime.command('changes', listChanges);
  runtime.command('watch', watchPage);
  runtime.command('endWatch', endWatch);
  runtime.command('table', showTable);
  runtime.command('commands', showCommands);
  runtime.command('menuItems', listMenu);
  runtime.command('menuOpen', isMenuOpen);
  runtime.command('read', readPage);
  runtime.command('needsMore', needsMore);
  runtime.command('contentType', () => document.contentType);
}
