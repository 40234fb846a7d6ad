import type { BoxParts, ExamplePeople } from '../box-parts.ts';
import { openModels } from './model-catalogue.ts';
import { PRACTICE_PROVIDER } from './model-tables.ts';

/** Switched off: while it is on, applications offer dictation, and the box can't write down speech yet. */
export function addModelExamples({ database }: BoxParts, { administrator }: ExamplePeople): void {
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
    { name: 'Пробная диктовка', enabled: false, scope: { kind: 'box' }, details },
    administrator.id,
  );
}
