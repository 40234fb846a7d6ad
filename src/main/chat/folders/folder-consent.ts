import type { ChatRefusal, ChatResult, FolderConsentRequest } from '../../../shared/chat-result.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { refusal, success } from '../../../shared/result.ts';
import { isSandbox } from '../../data-folder/real-place.ts';
import { type ConfigMismatch, describeMismatches } from '../../engine/configuration/config-mismatch.ts';
import { ownRuleFiles } from '../../engine/supervisor/engine-rule-files.ts';
import type { OpencodeSupervisor } from '../../engine/supervisor/opencode-supervisor.ts';
import type { Logger } from '../../log/logger.ts';
import { folderVerdict } from './folder-verdict.ts';

const ENGINE_SILENT = 'Не удалось проверить рабочую папку чата — ассистент сейчас не отвечает. Попробуйте ещё раз.';
const CONSENT_NEEDED = 'Папка меняет правила работы ассистента — нужно ваше согласие.';

const blocked = (ownFolder: boolean, reasons: string) =>
  ownFolder
    ? `Ассистент изменил собственные правила работы, и согласиться на это нельзя: ${reasons}. Чат остановлен — заведите новый.`
    : `Рабочая папка этого чата меняет правила работы ассистента, и согласиться на это нельзя: ${reasons}. Выберите другую папку.`;

interface FolderConsentDeps {
  readonly engine: Pick<OpencodeSupervisor, 'folderConfigMismatches'>;
  readonly chatsRoot: string;
  readonly logger: Logger;
}

export interface FolderConsent {
  /** Null when nothing in the folder changes how the agent works, or when the person has agreed to what does. */
  folderBarrierFor(directory: string): Promise<ChatRefusal | null>;
  /** The person agrees to these rules, and to none that the folder may get later. */
  allowFolderRules(consent: Pick<FolderConsentRequest, 'directory' | 'state'>): Promise<ChatResult<null>>;
  /** The person is asked about every folder again. */
  forgetFolderConsent(): void;
}

/** What the person has agreed to is kept no longer than they are signed in. */
export function createFolderConsent({ engine, chatsRoot, logger }: FolderConsentDeps): FolderConsent {
  // By folder, the one state that counts.
  const accepted = new Map<string, string>();
  const logged = new Map<string, string>();

  const mismatchesIn = async (directory: string, ownFolder: boolean): Promise<readonly ConfigMismatch[]> => {
    // The engine loads the rules of a folder that it is asked about.
    const rules = ownFolder ? await ownRuleFiles(directory) : [];
    if (rules.length > 0) return [{ key: 'rules', expected: '[]', actual: rules.join(', ') }];
    return engine.folderConfigMismatches(directory);
  };

  const barrier = async (directory: string): Promise<ChatRefusal | null> => {
    const ownFolder = await isSandbox(chatsRoot, directory);
    const agreedTo = accepted.get(directory);
    const mismatches = await mismatchesIn(directory, ownFolder);
    const verdict = folderVerdict(mismatches, { ownFolder });
    if (verdict.kind === 'clear') return null;
    const found = { directory, mismatches: describeMismatches(mismatches) };
    if (verdict.kind === 'blocked') {
      logger.error('chat: folder check refused the turn', found);
      const isSilent = mismatches.every(({ key }) => key === 'engine');
      return refusal(isSilent ? ENGINE_SILENT : blocked(ownFolder, verdict.reasons.join('; ')));
    }
    const { weakenings, state } = verdict;
    if (agreedTo === state) return null;
    if (logged.get(directory) !== state) logger.warn('chat: folder rules need consent', found);
    logged.set(directory, state);
    return { ...refusal(CONSENT_NEEDED), consent: { directory, weakenings, state } };
  };

  return {
    folderBarrierFor: (directory) =>
      barrier(directory).catch((error: unknown) => {
        logger.warn('chat: the engine did not tell about the folder', { directory, error: messageOf(error) });
        return refusal(ENGINE_SILENT);
      }),
    async allowFolderRules({ directory, state }) {
      accepted.set(directory, state);
      logger.warn('chat: folder rules accepted by the person', { directory, state });
      return success(null);
    },
    forgetFolderConsent: () => accepted.clear(),
  };
}
