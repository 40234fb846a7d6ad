/** What can't be written to a log goes to the console, the last place left. */
export function reportLostLines(lines: readonly string[], error: unknown): void {
  for (const line of lines) console.error(line);
  console.error(`[orvanta] log sink unavailable: ${error}`);
}
