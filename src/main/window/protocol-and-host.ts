/** What a log may hold of an address: paths and queries can carry secrets. */
export function protocolAndHost(address: string): { protocol: string; host: string } {
  if (!URL.canParse(address)) return { protocol: 'unparseable', host: '' };
  const { protocol, host } = new URL(address);
  return { protocol, host };
}
