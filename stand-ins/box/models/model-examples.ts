/*
 * Fills a box with example models and one provider that is switched off. The functions write
 * straight to the catalogue, past the checks of the administrators' routes, so the details given
 * here have to keep those rules themselves: above all a distinct pair of provider and provider
 * model, and a single default.
 */
import type { BoxParts, ExamplePeople } from '../box-parts.ts';
import { type ModelDetails, openModels, PRACTICE_MODEL, PRACTICE_PROVIDER } from './model-catalogue.ts';

/** Beside the model that every box has: one whose window is soon full, and one that sees. */
export function addChatModelExamples({ database }: BoxParts, { administrator }: ExamplePeople): void {
  // What is given in own wins over the practice model, as it is spread last.
  const add = (name: string, own: Partial<ModelDetails>) =>
    openModels(database).add(
      { name, enabled: true, scope: { kind: 'box' }, details: { ...PRACTICE_MODEL, ...own } },
      administrator.id,
    );
  // The window is 48,000 tokens instead of 128,000, and the output 8000 instead of 16,000.
  add('Пробная модель с малым окном', {
    providerModelId: 'practice-small',
    description: 'Быстро заполняется, и разговор сжимается',
    contextWindow: 48_000,
    maxOutputTokens: 8000,
  });
  add('Пробная модель с картинками', {
    providerModelId: 'practice-vision',
    description: 'Принимает картинки и PDF',
    acceptsImage: true,
    acceptsPdf: true,
  });
}

/** With it, applications offer dictation. */
export function addModelExamples({ database }: BoxParts, { administrator }: ExamplePeople): void {
  // A default is allowed here because the kind is transcription and the scope is the whole box.
  // The const assertion keeps the kind a literal, which ModelDetails needs.
  const details = {
    description: 'Записывает речь текстом',
    providerId: PRACTICE_PROVIDER.id,
    providerModelId: 'practice-transcription',
    kind: 'transcription',
    isDefault: true,
    acceptsImage: false,
    acceptsPdf: false,
    contextWindow: null,
    maxOutputTokens: null,
  } as const;
  openModels(database).add(
    { name: 'Пробная диктовка', enabled: true, scope: { kind: 'box' }, details },
    administrator.id,
  );
}

/** Its model is in the catalogue, but nobody gets it. */
export function addOffProvider({ database }: BoxParts, { administrator }: ExamplePeople): void {
  // The 0 switches the provider off. The model below is enabled and shared, yet modelsFor drops it
  // because of this row.
  database.run('INSERT INTO providers VALUES (?, ?, 0)', 'cloud', 'Облако партнёра');
  const details = {
    ...PRACTICE_MODEL,
    description: 'Провайдер выключен',
    providerId: 'cloud',
    providerModelId: 'large',
  };
  openModels(database).add(
    { name: 'Большая модель партнёра', enabled: true, scope: { kind: 'box' }, details },
    administrator.id,
  );
}
