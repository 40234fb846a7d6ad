import assistantPrompt from '../../../../resources/agent/assistant-prompt.md?raw';
import { REPORT_SIGNAL_TOOL } from '../../../contract/tool-names.ts';
import { ENGINE_CONFIG_SKILL } from '../engine-names.ts';
import type { PermissionTable } from './engine-permissions.ts';

export const ASSISTANT_AGENT = 'orvanta';

export interface EngineAgent {
  readonly mode?: 'primary';
  readonly description?: string;
  readonly prompt?: string;
  readonly permission?: PermissionTable;
  readonly disable?: true;
}

export function renderAssistantAgents(): Readonly<Record<string, EngineAgent>> {
  const skill = { [ENGINE_CONFIG_SKILL]: 'deny' } as const;
  return {
    [ASSISTANT_AGENT]: {
      mode: 'primary',
      description: 'Orvanta work assistant',
      prompt: assistantPrompt,
      permission: { question: 'allow', skill },
    },
    // Runs subtasks, under the rules of the chat's turn; but signals are counted by chat, and a subtask is one of its own.
    general: { prompt: assistantPrompt, permission: { skill, [REPORT_SIGNAL_TOOL]: 'deny' } },
    build: { disable: true },
    plan: { disable: true },
    explore: { disable: true },
  };
}
