import { domainToASCII } from 'node:url';
import { percentDecoded } from '../../contract/percent-decoded.ts';
import type { Opener } from '../../platform/services/opener.ts';
import { placeOfHost } from '../../shared/host-place.ts';
import type { Logger } from '../log/logger.ts';
import { RENDERER_ORIGIN } from './renderer-location.ts';

const WEB_PROTOCOLS = ['http:', 'https:'];

/** What the system may open when a page or a chat links to `address`: a website or new mail, nothing on this computer. */
export function externalLinkTarget(address: string): string | null {
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  if (url.protocol === 'mailto:') return mailTarget(url.pathname);
  if (!WEB_PROTOCOLS.includes(url.protocol) || url.username || url.password) return null;
  // A relative link in an answer leads here; outside the program the name is a stranger's.
  if (url.origin === RENDERER_ORIGIN || placeOfHost(url.hostname) === 'this-computer') return null;
  return url.href;
}

function mailTarget(recipients: string): string | null {
  const cleaned = recipients.split(',').map(mailRecipient);
  return cleaned.includes(null) ? null : `mailto:${cleaned.join(',')}`;
}

/** One recipient, free of everything that a mail program could take for an option, a header or an attachment. */
function mailRecipient(text: string): string | null {
  const at = text.lastIndexOf('@');
  const local = text.slice(0, Math.max(at, 0));
  if (!/^[A-Za-z0-9._+'-]+$/.test(local)) return null;
  const domain = percentDecoded(text.slice(at + 1));
  if (domain === null || !/^[\p{L}\p{Nd}.-]+$/u.test(domain)) return null;
  const ascii = domainToASCII(domain);
  return /^[A-Za-z0-9.-]+$/.test(ascii) ? `${local}@${ascii}` : null;
}

interface OpenOutsideDeps {
  readonly opener: Pick<Opener, 'openAddress'>;
  readonly logger: Logger;
}

/** Hands a link to the system's own program; false when the system may not open it. */
export function createOpenOutside({ opener, logger }: OpenOutsideDeps): (address: string) => boolean {
  return (address) => {
    const target = externalLinkTarget(address);
    if (target === null) return false;
    const where = protocolAndHost(target);
    logger.info('Opening an external link', where);
    opener.openAddress(target).catch((error: unknown) => {
      logger.warn('External link could not be opened', { ...where, error });
    });
    return true;
  };
}

/** What a log may hold of an address: paths and queries can carry secrets. */
export function protocolAndHost(address: string): { protocol: string; host: string } {
  if (!URL.canParse(address)) return { protocol: 'unparseable', host: '' };
  const { protocol, host } = new URL(address);
  return { protocol, host };
}
