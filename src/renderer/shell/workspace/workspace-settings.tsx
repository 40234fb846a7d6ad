/*
 * Puts the settings and the bug report dialog into the workspace, each as a module of its own that
 * is loaded once it is first opened. Whether they are open is kept outside of these components, so
 * menu commands can open them through the same functions as other code. The settings component
 * also keeps the person's role and groups current while it is mounted, and hands both to the
 * dialog. Closing the settings has connectors and tool decisions read anew.
 */
import { useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import type { SessionState } from '../../../shared/session-state.ts';
import { ToolDecisionsContext } from '../../connectors/tool-decisions.ts';
import { onForbidden } from '../../organisation/call-admin.ts';
import { canManageCatalog } from '../../organisation/catalogue-records.ts';
import { rereadPerson, usePerson } from '../../organisation/person.ts';
import { bridge } from '../../page-bridge.ts';
import { closeBugReport, openBugReport, useBugReportOpening } from '../../settings/bug-report/bug-report-opening.ts';
import { closeSettings, openSettings, useSettingsTarget } from '../../settings/settings-opening.ts';
import { useMenuCommand } from '../../shortcuts/use-shortcut.ts';
import { createLater, useLater } from '../../state/later.ts';
import { useSelected } from '../../state/observable.ts';
import { signOut } from '../account-menu.tsx';
import { useWorkspace } from './workspace-services.ts';

const settingsDialog = createLater(() => import('../../settings/settings-dialog.tsx'));
const bugReportDialog = createLater(() => import('../../settings/bug-report/bug-report-dialog.tsx'));

interface WorkspaceSettingsProps {
  readonly state: SessionState;
  readonly aboutHasNews: boolean;
  readonly onAboutSeen: () => void;
}

/** The settings, once somebody opens them. */
export function WorkspaceSettings({ state, aboutHasNews, onAboutSeen }: WorkspaceSettingsProps) {
  const { connectors, toolDecisions } = useWorkspace();
  const target = useSettingsTarget();
  const isOpen = target !== null;
  // Still null after the first opening until the module has arrived, so the check below renders
  // nothing even though a target is set.
  const dialog = useLater(isOpen ? settingsDialog : null);
  const person = usePerson();
  // The hooks stand before the early return: the person is followed, and the menu command works,
  // while the settings are closed too.
  useFollowedPerson(isOpen, canManageCatalog(person?.role ?? null));
  useMenuCommand('about', () => openSettings({ tab: 'about' }));
  if (!target || !dialog) return null;

  // The rereads aren't awaited, so the dialog goes at once and a failed one is dropped.
  const close = () => {
    closeSettings();
    // What was decided there holds for the next call of a tool.
    for (const known of [connectors, toolDecisions]) known.reread().catch(() => {});
  };
  return (
    <ToolDecisionsContext value={toolDecisions}>
      <dialog.Settings
        state={state}
        role={person?.role ?? null}
        ownGroups={person?.ownGroups ?? []}
        selfId={person?.id ?? null}
        connectors={connectors}
        aboutHasNews={aboutHasNews}
        onAboutSeen={onAboutSeen}
        onClose={close}
        onLogout={signOut}
        {...(target.tab && { defaultTab: target.tab })}
        {...(target.connectorId && { defaultConnectorId: target.connectorId })}
      />
    </ToolDecisionsContext>
  );
}

/** Somebody may have given the person another role or department, or taken one away. */
function useFollowedPerson(settingsOpen: boolean, administers: boolean): void {
  const cache = useQueryClient();
  useEffect(() => {
    // Runs on the change from closed to open; closing runs the effect as well, but asks for
    // nothing.
    if (settingsOpen) void rereadPerson(cache);
  }, [settingsOpen, cache]);
  // Others are refused something whenever they open their departments' skills.
  useEffect(() => (administers ? onForbidden(() => void rereadPerson(cache)) : undefined), [administers, cache]);
  // What onStateNotice gives back serves as the effect's cleanup, so the listener ends with the
  // component.
  useEffect(
    () =>
      bridge().chat.onStateNotice(({ kind }) => {
        if (kind === 'groups-left' || kind === 'groups-joined' || kind === 'box-back') void rereadPerson(cache);
      }),
    [cache],
  );
}

/** Stays in the page once it was opened: what was written there outlives its closing. */
export function WorkspaceBugReport() {
  const { dictations } = useWorkspace();
  const { open, errorContext } = useBugReportOpening();
  // While closed, nothing is asked to load, and current() gives the module of an earlier opening.
  // The dialog thus stays mounted with open set to false; before the first opening there is none,
  // and nothing is rendered.
  const dialog = useLater(open ? bugReportDialog : null) ?? bugReportDialog.current();
  const canTranscribe = useSelected(dictations, (state) => state.canTranscribe);
  useMenuCommand('report-problem', () => openBugReport());
  return (
    dialog && (
      <dialog.BugReportDialog
        open={open}
        onOpenChange={(next) => !next && closeBugReport()}
        errorContext={errorContext ?? undefined}
        canTranscribe={canTranscribe}
      />
    )
  );
}
