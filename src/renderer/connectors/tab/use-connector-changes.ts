import { useState } from 'react';
import type { AdminOperation } from '../../../shared/admin-operations.ts';
import { useAdminChanges } from '../../organisation/use-admin-changes.ts';
import { type ConnectorEdit, type SaveOutcome, saveConnector } from '../form/save-connector.ts';

/** The server asks the service itself meanwhile, which may take a minute. */
const PROGRESS_WORDS = {
  connectorCreate: 'Подключаемся к сервису и получаем список инструментов…',
  connectorProbe: 'Проверяем связь с сервисом и получаем список инструментов…',
  connectorUpdate: 'Сохраняем и проверяем связь с сервисом…',
  connectorMove: 'Переносим…',
} as const satisfies Partial<Record<AdminOperation, string>>;

interface Progress {
  readonly operation: keyof typeof PROGRESS_WORDS;
  readonly words: string;
  /** Of the connector; a new one has none yet. */
  readonly id: string | null;
}

type Run = ReturnType<typeof useAdminChanges>['run'];

interface ConnectorChanges extends Pick<ReturnType<typeof useAdminChanges>, 'busy' | 'notice' | 'tell'> {
  readonly progress: Progress | null;
  readonly save: (
    operation: Progress['operation'],
    extra: Parameters<Run>[1],
    done?: Parameters<Run>[2],
  ) => ReturnType<Run>;
  /** Null when none could begin. */
  readonly saveEdit: (edit: ConnectorEdit) => Promise<SaveOutcome | null>;
}

/** An administrator's changes of connectors, one at a time, with what is going on. */
export function useConnectorChanges(reread: () => void): ConnectorChanges {
  const { busy, notice, tell, run, work } = useAdminChanges(reread);
  const [latest, setLatest] = useState<Progress | null>(null);
  const begin = (operation: Progress['operation'], id: string | null) => {
    if (!busy) setLatest({ operation, words: PROGRESS_WORDS[operation], id });
  };
  return {
    ...{ busy, notice, tell },
    progress: busy ? latest : null,
    save(operation, extra, done) {
      begin(operation, extra?.params?.id ?? null);
      return run(operation, extra, done);
    },
    async saveEdit(edit) {
      begin('connectorUpdate', edit.base.id);
      const outcomes: SaveOutcome[] = [];
      await work(async () => {
        const outcome = await saveConnector(edit);
        outcomes.push(outcome);
        return outcome.result;
      });
      const [outcome = null] = outcomes;
      // The person is asked about it, which says more.
      if (outcome?.overtaken) tell(null);
      return outcome;
    },
  };
}
