import type { Opener } from '../../platform/services/opener.ts';
import type { Logger } from '../log/logger.ts';
import { externalLinkTarget } from './external-link.ts';
import { protocolAndHost } from './protocol-and-host.ts';

export interface OpenOutsideDeps {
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
