/** Whether the links lead to one host, all by https: a feed can't send people, or the updater, elsewhere. */
export function isOnOneHttpsHost(links: readonly string[]): boolean {
  const [place, ...others] = new Set(links.map(hostWithScheme));
  return others.length === 0 && place?.startsWith('https:') === true;
}

function hostWithScheme(link: string): string | null {
  if (!URL.canParse(link)) return null;
  const { protocol, host } = new URL(link);
  return protocol + host;
}
