/*
 * Maps the skill channels to the account's skills service, save chatSkills, which asks the chat
 * service.
 */
import type { App } from '../app.ts';
import { accountOperations } from './account-operation.ts';
import type { RequestHandlers } from './register-channels.ts';

export function chatSkillHandlers(app: Pick<App, 'accounts' | 'seating'>) {
  const account = accountOperations(app);
  return {
    chatSkills: account('chat', 'skills'),
    chatSkillSettings() {
      // Started beside the listing and not awaited, so a slow look doesn't hold up the settings.
      // The list returned now may therefore predate what the look finds.
      void app.seating.lookAtBoxState();
      return account('skills', 'list')();
    },
    chatSkillPlacements: account('skills', 'placements'),
    chatSkillBundle: account('skills', 'bundleOf'),
    chatSkillBundleById: account('skills', 'bundleById'),
    chatSkillFolders: account('skills', 'folders'),
    chatSetSkillEnabled: account('skills', 'setEnabled'),
    chatSetSkillsEnabled: account('skills', 'setManyEnabled'),
    chatApplySkills: account('skills', 'apply'),
  } satisfies Partial<RequestHandlers>;
}
