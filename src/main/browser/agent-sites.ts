import { dirname } from 'node:path';
import { isAgentSite } from '../../shared/site-address.ts';
import { agentSitesText, MAX_AGENT_SITES, parseAgentSites } from '../data-folder/agent-sites-file.ts';
import { makePrivateDirectory, writeFileAtomic } from '../data-folder/private-files.ts';
import { readIfPresent } from '../data-folder/read-if-present.ts';
import { setAside } from '../data-folder/stored-json.ts';
import { faultKind, type Logger } from '../log/logger.ts';

/** On which sites the person lets the agent act. */
export interface AgentSites {
  list(): readonly string[];
  allows(site: string): boolean;
  /** False when it could not be kept. */
  allow(site: string): boolean;
  forget(site: string): boolean;
}

interface AgentSitesDeps {
  readonly file: string;
  /** Also told what there is at the beginning. */
  onChange(sites: readonly string[]): void;
  readonly logger: Logger;
}

export function createAgentSites({ file, onChange, logger }: AgentSitesDeps): AgentSites {
  /** Null while the file can't be read, and is to be tried again. */
  let sites: ReadonlySet<string> | null = null;

  const read = (): ReadonlySet<string> | null => {
    try {
      const text = readIfPresent(file);
      if (text === null) return new Set();
      const stored = parseAgentSites(text);
      if (stored) return new Set(stored.sites);
      logger.warn('Sites allowed to the browser agent are malformed; none is allowed');
      setAside(file);
      return new Set();
    } catch (error) {
      logger.warn('Sites allowed to the browser agent could not be read; none is allowed', faultKind(error));
      return null;
    }
  };
  const known = () => {
    sites ??= read();
    return sites;
  };
  const list = () => [...(known() ?? [])].sort();
  const replace = (changed: ReadonlySet<string>) => {
    try {
      makePrivateDirectory(dirname(file));
      writeFileAtomic(file, agentSitesText(changed));
    } catch (error) {
      logger.warn('Sites allowed to the browser agent could not be saved', faultKind(error));
      return false;
    }
    sites = changed;
    onChange(list());
    return true;
  };

  onChange(list());
  return {
    list,
    allows: (site) => known()?.has(site) ?? false,
    allow(site) {
      const before = known();
      if (!before || !isAgentSite(site)) return false;
      if (before.has(site)) return true;
      return before.size < MAX_AGENT_SITES && replace(new Set(before).add(site));
    },
    forget(site) {
      const before = known();
      if (!before) return false;
      return !before.has(site) || replace(new Set([...before].filter((kept) => kept !== site)));
    },
  };
}
