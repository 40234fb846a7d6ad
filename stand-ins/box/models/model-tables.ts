import type { ModelDetails } from './model-catalogue.ts';

/** The provider that every box has: this machine itself. */
export const PRACTICE_PROVIDER = { id: 'practice', name: 'Этот компьютер' };

export const PRACTICE_MODEL: ModelDetails = {
  description: 'Отвечает на этом компьютере по простым правилам',
  providerId: PRACTICE_PROVIDER.id,
  providerModelId: 'practice',
  kind: 'chat',
  isDefault: false,
  acceptsImage: false,
  acceptsPdf: false,
  contextWindow: 128_000,
  maxOutputTokens: 16_000,
};

/** Without a model no assistant starts, so a box has this one from the start, not as an example. */
export const MODEL_TABLES = {
  name: 'models',
  sql: `
    INSERT INTO catalogue (id, collection, name, enabled, updated_ms, details)
    VALUES ('practice', 'models', 'Пробная модель', 1, unixepoch() * 1000, '${JSON.stringify(PRACTICE_MODEL)}');
  `,
};
