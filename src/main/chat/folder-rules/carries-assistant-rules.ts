import { isSandbox } from '../../data-folder/real-place.ts';
import { carriesEngineRules } from '../../engine/supervisor/folder-rules.ts';

/** Whether the folder would change how the agent works, so that the engine must not even be told of it. */
export async function carriesAssistantRules(directory: string, chatsRoot: string): Promise<boolean> {
  return carriesEngineRules(directory, await isSandbox(chatsRoot, directory));
}
