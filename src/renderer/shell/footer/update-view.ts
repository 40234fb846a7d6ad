import type { UpdateState } from '../../../shared/update-state.ts';

/** What the person is told of a newer version, and what they can do about it. */
export interface UpdateView {
  /** `warning`: the server is ahead of this program. `waiting`: the update comes after the answers that are being written. */
  readonly tone: 'primary' | 'warning' | 'waiting';
  readonly title: string;
  readonly hint: string | null;
  readonly button: {
    readonly label: string;
    readonly look: 'primary' | 'outline';
    readonly download?: boolean;
    /** Now, or once no answer is being written; null while there is nothing to install. */
    readonly command: 'apply' | 'defer' | null;
  };
}

/** Null while there is nothing to tell. */
export function updateView(state: UpdateState, boxNewer: boolean, runningTurns: number): UpdateView | null {
  const tone = boxNewer ? 'warning' : 'primary';
  if (state.phase === 'downloading') return null;
  if (state.phase === 'none') {
    if (!boxNewer) return null;
    return {
      tone,
      title: 'Нужно обновить',
      hint: 'Сервер новее приложения, а обновление пока не объявлено',
      button: { label: 'Обновить', look: 'primary', command: null },
    };
  }
  const title = `Новая версия ${state.version}`;
  if (state.delivery === 'link') {
    return {
      tone,
      title,
      hint: null,
      button: { label: 'Скачать', look: 'outline', download: true, command: 'apply' },
    };
  }
  if (state.waiting) {
    return {
      tone: 'waiting',
      title: 'Обновится после ответа',
      hint: 'Обновление прервёт ответ ассистента',
      button: { label: 'Обновить сейчас', look: 'outline', command: 'apply' },
    };
  }
  const command = runningTurns > 0 ? 'defer' : 'apply';
  return { tone, title, hint: null, button: { label: 'Обновить', look: 'primary', command } };
}
