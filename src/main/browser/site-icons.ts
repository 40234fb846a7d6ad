import type { WebFile } from '../../platform/web/web-pages.ts';
import { createRecentMap } from '../../shared/recent-map.ts';
import { faultKind, type Logger } from '../log/logger.ts';

const LIMITS = { maxBytes: 65_536, timeoutMs: 5000 };
const MAX_KNOWN = 256;
const RETRY_MS = 60_000;
const TYPES: ReadonlySet<string> = new Set([
  'image/png',
  'image/x-icon',
  'image/vnd.microsoft.icon',
  'image/svg+xml',
  'image/gif',
  'image/jpeg',
  'image/webp',
]);
const SIGNATURES: readonly (readonly [type: string, bytes: readonly number[]])[] = [
  ['image/x-icon', [0, 0, 1, 0]],
  ['image/png', [137, 80, 78, 71]],
];

interface SiteIconsDeps {
  read(address: string, limits: typeof LIMITS): Promise<WebFile | null>;
  onLoaded(address: string): void;
  readonly logger: Logger;
}

export interface SiteIcons {
  /** As a data address; null until it is loaded, which asking begins. */
  get(address: string | null): string | null;
}

export function createSiteIcons({ read, onLoaded, logger }: SiteIconsDeps): SiteIcons {
  const icons = createRecentMap<string, { data: string | null; readonly retryAt: number }>(MAX_KNOWN);

  const load = async (address: string) => {
    const entry = { data: null as string | null, retryAt: performance.now() + RETRY_MS };
    icons.set(address, entry);
    try {
      const file = await read(address, LIMITS);
      entry.data = file && iconData(file);
      if (entry.data !== null) onLoaded(address);
    } catch (error) {
      logger.warn('Browser tab icon could not be fetched', faultKind(error));
    }
  };

  return {
    get(address) {
      if (address === null) return null;
      const known = icons.get(address);
      if (!known || (known.data === null && performance.now() >= known.retryAt)) void load(address);
      return known?.data ?? null;
    },
  };
}

function iconData({ contentType, bytes }: WebFile): string | null {
  if (bytes.length === 0) return null;
  const declared = contentType.replace(/;.*/s, '').trim().toLowerCase();
  const seen = SIGNATURES.find(([, signature]) => signature.every((byte, index) => bytes[index] === byte))?.[0];
  const type = TYPES.has(declared) ? declared : seen;
  return type ? `data:${type};base64,${Buffer.from(bytes).toString('base64')}` : null;
}
