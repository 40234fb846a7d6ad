import type { BridgeOperation } from '../../../shared/server-requests.ts';

/** What the main process reads for itself; the interface page may not ask for it. */
type MainOperation = 'models' | 'transcriptionModels' | 'clientConfig';

export type NamedRead = BridgeOperation | MainOperation;

export const NAMED_READS: Readonly<Record<NamedRead, string>> = {
  me: '/v1/me',
  connectors: '/v1/connectors',
  presets: '/v1/presets',
  toolDecisions: '/v1/connectors/tool-decisions',
  models: '/v1/models',
  transcriptionModels: '/v1/models?kind=transcription',
  clientConfig: '/v1/client-config',
};
