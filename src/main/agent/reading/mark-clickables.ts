import type { TabSpirit } from '../../browser/agent/tab-spirit.ts';
import { eachMarked } from './marked-nodes.ts';

const MAX_PROBES = 200;

/** Tells the page's scripts which elements only their listeners make buttons: that, the browser alone knows. */
export async function markClickables(spirit: TabSpirit): Promise<void> {
  if ((await spirit.bridge('pcands', {})) === 0) return;
  await eachMarked(spirit, { selector: '[data-pcand="?"]', most: MAX_PROBES }, async (nodeId) => {
    const value = (await spirit.clickListener(nodeId)) ? 'y' : 'n';
    await spirit.command('DOM.setAttributeValue', { nodeId, name: 'data-pcand', value });
  });
}
