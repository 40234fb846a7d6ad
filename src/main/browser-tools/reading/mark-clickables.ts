import type { PageLink } from '../../browser/agent/page-link.ts';
import { eachMarked } from './marked-nodes.ts';

const MAX_PROBES = 200;

/** Tells the page's scripts which elements only their listeners make buttons: that, the browser alone knows. */
export async function markClickables(link: PageLink): Promise<void> {
  if ((await link.bridge('pcands', {})) === 0) return;
  await eachMarked(link, { selector: '[data-pcand="?"]', most: MAX_PROBES }, async (nodeId) => {
    const value = (await link.clickListener(nodeId)) ? 'y' : 'n';
    await link.command('DOM.setAttributeValue', { nodeId, name: 'data-pcand', value });
  });
}
