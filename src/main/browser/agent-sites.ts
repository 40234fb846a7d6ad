import { dirname } from 'node:path';
import { isAgentSite } from '../../shared/site-address.ts';
import { agentSitesText, MAX_AGENT_SITES, parseAgentSites } from '../data-folder/agent-sites-file.ts';
import { makePrivateDirectory, writeFileAtomic } from '../data-folder/private-files.ts';
import { readIfPresent } from '../data-folder/read-if-present.ts';
import { setAside } from '../data-folder/stored-json.ts';
import { faultKind, type Logger } from '../log/logger.ts';

/** On which sites the signed-in person lets the agent act. */
export interface AgentSites {
  open(file: string): void;
  close(): void;
  list(): readonly string[];
  allows(site: string): boolean;
  /** False when it could not be kept. */
  allow(site: string): boolean;
  forget(site: string): boolean;
}

interface AgentSitesDeps {
  onChange(sites: readonly string[]): void;
  readonly logger: Logger;
}

export function createAgentSites({ onChange, logger }: AgentSitesDeps): AgentSites {
  let file: string | null = null;
  /** Null while the file can't be read, and is to be tried again. */
  let sites: ReadonlySet<string> | null = null;

  const read = (path: string): ReadonlySet<string> | null => {
    try {
      const text = readIfPresent(path);
      if (text === null) return new Set();
      const stored = parseAgentSites(text);
      if (stored) return new Set(stored.sites);
      logger.warn('Sites allowed to the browser agent are malformed; none is allowed');
      setAside(path);
      return new Set();
    } catch (error) {
      logger.warn('Sites allowed to the browser agent could not be read; none is allowed', faultKind(error));
      return null;
    }
  };
  const known = () => {
    if (file !== null) sites ??= read(file);
    return sites;
  };
  const list = () => [...(known() ?? [])].sort();
  const replace = (changed: ReadonlySet<string>) => {
    if (file === null) return false;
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

  return {
    open(path) {
      if (path === file) return;
      file = path;
      sites = null;
      onChange(list());
    },
    close() {
      file = null;
      sites = null;
      onChange([]);
    },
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
