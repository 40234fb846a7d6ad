/*
 * Keeps the person's choice of where links open and decides the destination of each click. The
 * choice itself lives in the page's storage; the observable only signals that it has changed,
 * whereupon useLinkOpening reads the storage again.
 */
import { createObservable, useSelected } from '../../state/observable.ts';
import { readStored, writeStored } from '../../state/stored-text.ts';

/** Where the links of a chat open, in the order in which the person chooses. */
export const LINK_OPENINGS = [
  { value: 'orvanta', label: 'В браузере Orvanta' },
  { value: 'outside', label: 'В обычном браузере' },
  { value: 'ask', label: 'Спрашивать' },
] as const;

export type LinkOpening = (typeof LINK_OPENINGS)[number]['value'];

const KEY = 'orvanta.chat-links.open-in';
const DEFAULT_LINK_OPENING: LinkOpening = 'orvanta';

/** Raised with every choice, which itself stands in the page's storage. */
const choices = createObservable({ made: 0 });

export function readLinkOpening(): LinkOpening {
  const stored = readStored(KEY);
  // A stored value that isn't in the list counts as no choice.
  return LINK_OPENINGS.find(({ value }) => value === stored)?.value ?? DEFAULT_LINK_OPENING;
}

export function saveLinkOpening(choice: LinkOpening): void {
  // Written before the signal is raised, as listeners read the storage when they hear it.
  writeStored(KEY, choice);
  choices.set({ made: choices.state.made + 1 });
}

export const useLinkOpening = (): LinkOpening => useSelected(choices, readLinkOpening);

interface LinkClick extends Pick<MouseEvent, 'ctrlKey' | 'metaKey' | 'shiftKey'> {
  readonly href: string;
}

export function linkDestination(
  { href, ctrlKey, metaKey, shiftKey }: LinkClick,
  choice: LinkOpening,
  panelAvailable: boolean,
): LinkOpening {
  const wantsOutside = ctrlKey || metaKey || shiftKey;
  // A modifier key wins even over 'ask'. Without the panel, or for an address such as mailto:, the
  // choice isn't looked at either.
  return wantsOutside || !panelAvailable || !/^https?:/i.test(href) ? 'outside' : choice;
}
