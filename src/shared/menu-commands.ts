/** What the application menu leaves to the interface page. */
export const MENU_COMMANDS = [
  'new-chat',
  'open-folder',
  'settings',
  'sign-out',
  'toggle-sidebar',
  'report-problem',
  'about',
] as const;
export type MenuCommand = (typeof MENU_COMMANDS)[number];

export function isMenuCommand(value: unknown): value is MenuCommand {
  return MENU_COMMANDS.some((command) => command === value);
}
