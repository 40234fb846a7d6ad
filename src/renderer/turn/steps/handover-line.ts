import type { BrowserTab } from '../../../shared/browser-thread.ts';
import { hasBrowserLabel } from './describe-tool.ts';

/** What the agent waits for the person to do in the browser. */
export type BrowserHandover = BrowserTab['handover'];

const HANDOVER_LINES: Readonly<Record<NonNullable<BrowserHandover>, string>> = {
  save: 'Жду, пока вы проверите и сохраните',
};

/** How a running browser step is told while the browser waits for the person. */
export const handoverLineOf = (toolName: string, handover: BrowserHandover): string | null =>
  handover && hasBrowserLabel(toolName) ? HANDOVER_LINES[handover] : null;

export const isHandoverLine = (label: string) => Object.values(HANDOVER_LINES).includes(label);
