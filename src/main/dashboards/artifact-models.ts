export interface Model {
  readonly id: string;
  readonly name: string;
}

/** By a part of the name, or by the id. */
export const ARTIFACT_MODELS: readonly string[] = ['DeepSeek V4.1 Flash'];

const isMeant = ({ id, name }: Model, allowed: string) =>
  id === allowed || name.toLowerCase().includes(allowed.toLowerCase());

/** Why this model may build no dashboards, for the person; null when it may. */
export function modelRefusal(modelId: string, catalog: readonly Model[], allowed: readonly string[]): string | null {
  const model = catalog.find(({ id }) => id === modelId) ?? { id: modelId, name: '' };
  if (allowed.some((entry) => isMeant(model, entry))) return null;
  const better = allowed.flatMap((entry) => catalog.find((known) => isMeant(known, entry)) ?? [])[0];
  const advice = better
    ? `Переключитесь на «${better.name}» и повторите просьбу.`
    : 'Подходящей модели в списке нет — попросите администратора её добавить.';
  return `Эта модель плохо строит дашборды. ${advice}`;
}
