import { useRef } from 'react';
import { AddButton } from '../../kit/add-button.tsx';
import { AdminSection } from '../../kit/settings/admin-list.tsx';
import { useLeaveGuard } from '../../kit/settings/leave-guard.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import type { GroupRecord } from '../../organisation/catalogue-records.ts';
import { ConnectorForm } from './connector-form.tsx';
import { useUnsavedConnector } from './use-unsaved-connector.ts';

interface NewConnectorProps {
  readonly groups: readonly GroupRecord[];
  readonly busy: boolean;
  /** What the server is doing for it. */
  readonly progress: string | null;
  /** Whoever is signed in; what they don't save is kept for them. */
  readonly selfId: string | null;
  /** False when it was refused: the form stays as it is. */
  readonly onCreate: (body: object) => Promise<boolean>;
  /** What was said of the latest attempt is of no more use. */
  readonly onGiveUp: () => void;
}

/** The section in which an administrator adds a connector. */
export function NewConnector(props: NewConnectorProps) {
  const { groups, busy, progress, selfId, onCreate, onGiveUp } = props;
  const box = useRef<HTMLDivElement>(null);
  useKeptFocus(box, 'button');
  const { draft, unsaved, isDirty, change, drop } = useUnsavedConnector({ id: null, record: null, selfId });
  const { leave, question } = useLeaveGuard(isDirty, drop);
  const isOpen = unsaved !== null;
  const giveUp = () => {
    drop();
    onGiveUp();
  };
  return (
    <div ref={box}>
      <AdminSection
        title="Новый коннектор"
        action={
          <AddButton
            label="Добавить"
            isOpen={isOpen}
            closeLabel="Свернуть"
            off={busy}
            onClick={() => (isOpen ? leave(giveUp) : change({}))}
          />
        }
      >
        {isOpen && (
          <ConnectorForm
            {...{ draft, groups, busy, progress }}
            changes={unsaved.changes}
            record={null}
            base={null}
            onChange={change}
            onSubmit={async (body) => {
              if (await onCreate(body)) drop();
            }}
            onCancel={() => leave(giveUp)}
          />
        )}
      </AdminSection>
      {question}
    </div>
  );
}
