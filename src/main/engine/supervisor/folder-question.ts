import type { EngineClient, EngineReply } from '../connection/engine-client.ts';
import type { ENGINE_CONFIG_PATH, ENGINE_SKILL_PATH } from '../connection/engine-paths.ts';

/** Asks the engine what it would apply in a folder; it loads whatever lies there for that. */
export type AskAboutFolder = (
  client: EngineClient,
  path: typeof ENGINE_CONFIG_PATH | typeof ENGINE_SKILL_PATH,
  directory: string,
) => Promise<EngineReply>;

export function folderQuestions(timeoutMs: number): AskAboutFolder {
  return (client, path, directory) => client.request({ method: 'GET', path, query: { directory }, timeoutMs });
}
