import type { CatalogModel } from '../../../shared/catalog-model.ts';

type Models = readonly Pick<CatalogModel, 'id' | 'name'>[];

/** How far the reading of the server's models has got. */
export type CatalogStatus = 'loading' | 'ready' | 'unreachable';

const EMPTY_LABEL: Record<CatalogStatus, string> = {
  loading: 'Загружаю модели…',
  ready: 'Нет моделей',
  unreachable: 'Каталог недоступен',
};

const EMPTY_NOTICE: Record<CatalogStatus, string> = {
  loading: 'Загружаю список моделей…',
  ready: 'Каталог моделей пуст. Попросите администратора добавить модель.',
  unreachable: 'Сервер не ответил. Список моделей загрузить не удалось.',
};

/** The model to show as chosen once the server's models are known. */
export function visibleSelection(stored: string | null, models: Models): string | null {
  return (models.find(({ id }) => id === stored) ?? models[0])?.id ?? null;
}

export function modelTriggerLabel(models: Models, selected: string | null, status: CatalogStatus): string {
  if (selected === null) return EMPTY_LABEL[status];
  return models.find(({ id }) => id === selected)?.name ?? selected;
}

/** What stands in place of a list without models. */
export function modelMenuNotice(models: Models, status: CatalogStatus): string | null {
  return models.length === 0 ? EMPTY_NOTICE[status] : null;
}
