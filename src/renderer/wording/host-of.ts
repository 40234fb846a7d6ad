/** What the interface calls a server: its host, with the port when it is not the scheme's own. */
export function hostOf(origin: string): string {
  return URL.canParse(origin) ? new URL(origin).host : origin;
}
