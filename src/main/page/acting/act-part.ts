/*
 * Registers the page commands that surround an act: switching real input on and off, and reporting
 * what the page looks like before and after. State is shared through the page global
 * __orvantaSpirit, whose hooks and engine flags are filled by act.begin; act.end takes the hooks
 * out again. One native input is created per document, and its two halves work as a pair: the
 * hooks get native, while native.failed passes failures to fail.
 */
import { cutText } from '../../../shared/cut-text.ts';
import type { PageSpirit } from '../../page-commands/page-commands.ts';
import { definePageGlobal, pageGlobal } from '../runtime/page-globals.ts';
import { renderedText } from '../seeing/clean-text.ts';
import { styleOf } from '../seeing/seen-element.ts';
import { createNativeInput, typeByValue } from './native-input.ts';
import { findSendingClick } from './sending-clicks.ts';

/** Gives the cursor real input while the agent acts, and answers what must be known around an act. */
export function actPart(spirit: PageSpirit): void {
  // Running the part again in the same document changes nothing. Otherwise a second native input
  // would appear, and the hooks could hold one while failures were reported to the other.
  if (pageGlobal('__orvantaActs')) return;
  definePageGlobal('__orvantaActs', true);
  const { native, fail } = createNativeInput(spirit);

  spirit.command('act.begin', () => {
    const hub = pageGlobal('__orvantaSpirit');
    if (!hub) return 'absent';
    Object.assign(hub.hooks, { native, mainType: typeByValue });
    // Clears what an earlier act left behind, so a native failure in one act doesn't carry over
    // into the next.
    Object.assign(hub.engine(), { nativeFailed: false, mainOff: false });
    return 'ok';
  });
  spirit.command('act.end', () => {
    const hooks = pageGlobal('__orvantaSpirit')?.hooks;
    delete hooks?.native;
    delete hooks?.mainType;
    return 'ok';
  });
  spirit.command('native.failed', ({ id }) => {
    fail(Number(id));
    return 'ok';
  });
  spirit.command('blur', () => {
    const focused = document.activeElement;
    // With nothing focused, activeElement is the body or null, and neither needs a blur.
    if (focused !== document.body) (focused as HTMLElement | null)?.blur();
    return 'ok';
  });
  spirit.command('markSkipped', ({ ids, why }) => {
    for (const mark of ids) {
      const element = pageGlobal('OrvantaForm')?.byPax(mark);
      // A mark whose element is gone is passed over, and the remaining ids are still marked.
      element?.setAttribute('data-spirit', 'skipped');
      element?.setAttribute('data-orvanta-why', why);
    }
    return 'ok';
  });
  spirit.command('sends', ({ steps }) => findSendingClick(steps));
  spirit.command('spirit.clock', () => ({
    now: performance.now(),
    t0: pageGlobal('__orvantaSpirit')?.engine().t0 ?? null,
  }));
  spirit.command('pageKey', () => ({
    url: location.href.replace(/#.*$/s, ''),
    title: document.title,
    head: pageHeading(),
  }));
}

const HEADING_CHARS = 120;

/**
 * Takes the first h1 in document order that has a size and can be seen, since pages may keep
 * hidden headings for other states. An opacity of 0.05 or less counts as hidden; with no visible
 * h1 the result is an empty string.
 */
function pageHeading(): string {
  for (const heading of document.querySelectorAll('h1')) {
    const { width, height } = heading.getBoundingClientRect();
    const { visibility, opacity } = styleOf(heading);
    if (width > 0 && height > 0 && visibility !== 'hidden' && Number(opacity) > 0.05)
      return cutText(renderedText(heading), HEADING_CHARS);
  }
  return '';
}
