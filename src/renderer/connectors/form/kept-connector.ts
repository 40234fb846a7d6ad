/** Whose settings were being changed when the sign-in ended; null for a new connector, nothing where nothing waits. */
export function keptConnectorId(_selfId: string): string | null | undefined {
  return undefined;
}
