/*
 * Shows either the list of connectors or the page of one, and carries out what is pressed on both.
 * Lists from `useConnectorLists` and the sign-ins under way are merged into rows, and
 * `useOpenPage` picks the open page out of those rows. Presses go through `act` to connecting,
 * cancelling or the disconnect question, while administrators' edits go through `changes`, whose
 * `busy` turns off the other controls. Notes, the key dialog and the questions are rendered beside
 * the list or page, so they outlast a switch between the two.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { AdminEmpty, AdminList, AdminSection } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { GuardedArea, useAreaGuard } from '../../kit/settings/leave-guard.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { canManageCatalog, type Role } from '../../organisation/catalogue-records.ts';
import { useSelected } from '../../state/observable.ts';
import { SESSION_GONE } from '../../wording/catalogue-refusals.ts';
import { probeFailureOf, probeWords } from '../../wording/connector-probe.ts';
import { connecting, forgetReadNote } from '../connect-waits.ts';
import type { ConnectorList } from '../connector-list.ts';
import { keptConnectorId } from '../form/kept-connector.ts';
import { NewConnector } from '../form/new-connector.tsx';
import { useConnect } from '../key/use-connect.tsx';
import { ConnectorPage } from '../page/connector-page.tsx';
import { cancelSignIn, disconnect } from '../person-connections.ts';
import { actionSelector, ConnectorActionControl } from '../rows/connector-action-control.tsx';
import { type ConnectorRow, connectorRows, connectorSections, type RowIntent } from '../rows/connector-rows.ts';
import { ConnectorListRow, nameSelector } from './connector-list-row.tsx';
import { ConnectorNotes, SESSION_NOTE } from './connector-notes.tsx';
import { DisconnectQuestion } from './disconnect-question.tsx';
import { useConnectorChanges } from './use-connector-changes.ts';
import { useConnectorLists } from './use-connector-lists.ts';
import { useOpenPage } from './use-open-page.ts';

interface ConnectorsTabProps {
  /** The window's own: whatever is read here holds for the chats, too. */
  readonly connectors: ConnectorList;
  readonly role: Role | null;
  /** Whoever is signed in; their unsaved connector is kept for them. */
  readonly selfId: string | null;
  /** The connector whose page opens at once. */
  readonly openRow: string | null;
}

/** Every connector that is open to the person, with what they can do about it; administrators find the others, too. */
export function ConnectorsTab({ connectors, role, selfId, openRow }: ConnectorsTabProps) {
  const canManage = canManageCatalog(role);
  const { known, records, groups, users, reread, isReady } = useConnectorLists(connectors, canManage);
  const { waits, starting, note } = useSelected(connecting, (state) => state);
  // The effect returns `forgetReadNote` without calling it, so it runs as the cleanup when the tab
  // unmounts, not when it opens.
  useEffect(() => forgetReadNote, []);
  // The memo is needed for more than speed: `useOpenPage` compares the found page by identity and
  // sets state while rendering. With a new array of rows on each render, an open page would differ
  // each time and rendering would never settle.
  const rows = useMemo(
    () => connectorRows(known.views, records.value, new Set(waits.keys())),
    [known.views, records.value, waits],
  );
  const changes = useConnectorChanges(reread);

  const { isUnsaved, leave, question, note: noteUnsaved } = useAreaGuard();
  // An explicitly requested row wins; otherwise an administrator returns to the connector kept for
  // them, if there is one. It is used as a state initialiser, so a later change of `openRow`
  // doesn't switch the page of a mounted tab.
  const firstPage = () => openRow ?? (canManage && selfId !== null ? (keptConnectorId(selfId) ?? null) : null);
  const { page, choose } = useOpenPage(firstPage, { rows, records: records.value, isReady, isUnsaved });

  // A row may move, or go, with the button that the person has just pressed.
  const area = useRef<HTMLDivElement>(null);
  // A CSS selector looked up inside `area`, not an element, because the button may be rendered
  // anew in another section.
  const [focusPlace, setFocusPlace] = useState('button');
  useKeptFocus(area, focusPlace);
  // Falls back to the first button in the tab when the remembered one is gone, for example when a
  // row has no action left.
  const returnFocus = () => {
    const place = area.current?.querySelector<HTMLElement>(focusPlace) ?? area.current?.querySelector('button');
    place?.focus();
  };

  const { connect, keyDialog } = useConnect(connectors, returnFocus);
  // Holds the row as it was when pressed, so the question keeps its name and wording even if the
  // list changes beneath it.
  const [leaving, askToLeave] = useState<ConnectorRow | null>(null);
  // Clears the previous notice and remembers the row's button before anything starts, since the
  // action may move the row. Cancelling takes effect at once, disconnecting only opens the
  // question, and both `connect` and `renew` go to the same `connect`.
  const act = (intent: RowIntent, row: ConnectorRow) => {
    changes.tell(null);
    setFocusPlace(actionSelector(row.id));
    if (intent === 'cancel') cancelSignIn(row.id);
    else if (intent === 'disconnect') askToLeave(row);
    else connect(row.id);
  };
  // On the way back the focus belongs on the name of the connector just left, so `page` is read
  // before `choose` clears it: leaving `crm` aims at `[data-connector-name="crm"]`. Opening a page
  // aims at its first button.
  const goTo = (id: string | null) => {
    changes.tell(null);
    setFocusPlace(id === null && page ? nameSelector(page.row.id) : 'button');
    choose(id);
  };

  const { busy, progress } = changes;
  // Shared by the list and the page, so the same connector offers the same actions in both places.
  const actionOf = (row: ConnectorRow) => (
    <ConnectorActionControl row={row} starting={starting.has(row.id)} busy={busy} onIntent={act} />
  );
  // The key gives each connector a fresh page, so nothing typed for one carries over to another.
  // Progress is handed on only when its id is this connector's; a creation has a null id and shows
  // in the list's form instead.
  const openPage = page && (
    <ConnectorPage
      key={page.row.id}
      {...{ ...page, groups, users, canManage, busy, selfId }}
      action={actionOf(page.row)}
      progress={progress?.id === page.row.id ? progress : null}
      onSave={changes.saveEdit}
      onMove={(scope, id) => changes.save('connectorMove', { params: { id }, body: { scope } })}
      onProbe={(id) => void changes.save('connectorProbe', { params: { id } })}
      onApplied={reread}
      onBack={() => goTo(null)}
      onGiveUp={() => changes.tell(null)}
    />
  );
  const create = (body: object) =>
    changes.save('connectorCreate', { body }, ({ value }) => {
      // The request can succeed and still report a failed probe: the connector exists by then, so
      // the notice says both things rather than calling the creation a failure.
      const failure = probeFailureOf(value);
      if (failure) changes.tell(`Коннектор заведён, но проверка не прошла: ${probeWords(failure)}`);
    });
  const list = (
    <>
      {canManage && (
        <NewConnector
          {...{ groups, busy, selfId }}
          progress={progress?.operation === 'connectorCreate' ? progress.words : null}
          onCreate={create}
          onGiveUp={() => changes.tell(null)}
        />
      )}
      {rows.length === 0 && <NoConnectors canManage={canManage} />}
      {connectorSections(rows).map((section) => (
        <AdminSection key={section.key} title={`${section.title} · ${section.rows.length}`}>
          <AdminList>
            {section.rows.map((row) => (
              <ConnectorListRow
                key={row.id}
                row={row}
                action={actionOf(row)}
                onOpen={() => leave(() => goTo(row.id))}
              />
            ))}
          </AdminList>
        </AdminSection>
      ))}
    </>
  );

  // While a page is open, a connection note is shown only if its `ids` include that connector; the
  // list shows it whichever connector it concerns.
  return (
    <div ref={area} className="flex flex-col gap-6">
      {isReady ? (
        <>
          <ConnectorNotes
            own={known.failure}
            managed={records}
            notice={changes.notice}
            note={page && !note?.ids.includes(page.row.id) ? null : note}
          />
          <GuardedArea value={noteUnsaved}>{openPage ?? list}</GuardedArea>
        </>
      ) : (
        <Unread failure={known.failure} />
      )}
      {keyDialog}
      {question}
      {leaving && (
        <DisconnectQuestion
          {...{ row: leaving, busy, returnFocus }}
          onConfirm={() => disconnect(connectors, leaving.id)}
          onClose={() => askToLeave(null)}
        />
      )}
    </div>
  );
}

/**
 * Without a failure the first reading is still going on, so this says that it is loading.
 */
function Unread({ failure }: { readonly failure: string | null }) {
  if (failure === null) return <AdminEmpty>Загружаем коннекторы…</AdminEmpty>;
  return <AdminNotice message={failure === SESSION_GONE ? SESSION_NOTE : failure} />;
}

/**
 * Only those who manage connectors are pointed to the «Добавить» button, as the form for a new one
 * is rendered for them alone.
 */
function NoConnectors({ canManage }: { readonly canManage: boolean }) {
  return (
    <AdminSection title="Коннекторы">
      <AdminEmpty>
        {canManage
          ? 'Коннекторов пока нет. Заведите первый коннектор кнопкой «Добавить».'
          : 'Коннекторов пока нет — их заводит администратор сервера.'}
      </AdminEmpty>
    </AdminSection>
  );
}
