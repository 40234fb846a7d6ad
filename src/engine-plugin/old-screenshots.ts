import { BROWSER_SCREENSHOT } from '../contract/tool-names.ts';
import type { EngineMessage, EnginePart } from './engine-interface.ts';

/** Pictures go three at a time: each change of an old message costs the server what it keeps ready of the request. */
const SCREENSHOTS_SENT = 3;
const SCREENSHOT_DROPPED =
  '[The image of this screenshot is no longer attached, to keep the request small; take a new screenshot to see the page.]';

/** Takes the pictures of the oldest screenshots out of what the model is sent; the chat itself keeps them. */
export function dropOldScreenshots(messages: EngineMessage[]): void {
  const total = messages.reduce((sum, { parts }) => sum + parts.filter(isScreenshot).length, 0);
  let left = Math.floor((total - SCREENSHOTS_SENT) / SCREENSHOTS_SENT) * SCREENSHOTS_SENT;
  for (const [place, message] of messages.entries()) {
    if (left <= 0) return;
    if (!message.parts.some(isScreenshot)) continue;
    const parts = message.parts.map((part) => (isScreenshot(part) && left-- > 0 ? withoutPicture(part) : part));
    messages[place] = { ...message, parts };
  }
}

const isScreenshot = ({ type, tool, state }: EnginePart) =>
  type === 'tool' && tool === BROWSER_SCREENSHOT && state?.status === 'completed' && !!state.attachments?.length;

function withoutPicture(part: EnginePart): EnginePart {
  const { attachments: _, ...state } = part.state!;
  return { ...part, state: { ...state, output: `${state.output ?? ''}\n${SCREENSHOT_DROPPED}` } };
}
