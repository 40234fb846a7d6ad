/*
 * Asks for confirmation before a connector is disconnected, and stays open until the disconnecting
 * is done. The text depends on `access`: a key is deleted, while other access is regained through
 * the browser.
 */
import { useState } from 'react';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import type { ConnectorRow } from '../rows/connector-rows.ts';

interface DisconnectQuestionProps {
  readonly row: ConnectorRow;
  /** Something else has to end first. */
  readonly busy: boolean;
  /**
   * Its promise must settle only when the work is over, because fulfilment closes the dialog.
   */
  readonly onConfirm: () => Promise<void>;
  readonly onClose: () => void;
  readonly returnFocus: () => void;
}

export function DisconnectQuestion({ row, busy, onConfirm, onClose, returnFocus }: DisconnectQuestionProps) {
  // Keeps the dialog busy from the press on. Nothing sets it back: `onClose` is expected to
  // unmount the dialog.
  const [isLeaving, setLeaving] = useState(false);
  return (
    <ConfirmDialog
      title={`Отключить «${row.name}»?`}
      body={
        row.access === 'key'
          ? 'Ключ будет удалён, и инструменты коннектора перестанут работать в чате.'
          : 'Личный доступ будет стёрт, и инструменты коннектора перестанут работать в чате. Подключиться заново можно в любой момент — это снова проход через браузер.'
      }
      confirmLabel="Отключить"
      cancelLabel="Отмена"
      destructive
      busy={busy || isLeaving}
      onConfirm={() => {
        setLeaving(true);
        void onConfirm().then(onClose);
      }}
      onCancel={onClose}
      returnFocus={returnFocus}
    />
  );
}
