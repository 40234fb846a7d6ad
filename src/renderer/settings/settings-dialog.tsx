/*
 * Draws the settings as one dialog: the tab buttons in groups on the left, the page of the active
 * tab on the right. The role and the person's groups decide which tabs there are. The chosen tab
 * is state, and the active one is worked out from it and those rights on each render, so a lost
 * right takes effect while the dialog is open. A click on a tab and a wish to close both go
 * through `leave`, which can put the question about unsaved writing first. Tab and visit count
 * together form the page's key, so going to a tab mounts its page afresh.
 */
import '../read-without-eval.ts';
import { type ReactNode, useEffect, useState } from 'react';
import type { SessionState } from '../../shared/session-state.ts';
import { type ConnectorList, staleAccess } from '../connectors/connector-list.ts';
import { ConnectorsTab } from '../connectors/tab/connectors-tab.tsx';
import { Dialog, DialogContent, DialogTitle } from '../kit/dialog.tsx';
import { mergeClasses } from '../kit/merge-classes.ts';
import { GuardedArea, useAreaGuard } from '../kit/settings/leave-guard.tsx';
import { toast } from '../kit/toast-store.ts';
import type { Role } from '../organisation/catalogue-records.ts';
import type { OwnGroup } from '../organisation/person.ts';
import { PresetsAdminTab } from '../presets/administration/presets-admin-tab.tsx';
import { SkillsAdminTab } from '../skills/administration/skills-admin-tab.tsx';
import { SkillsTab } from '../skills/tab/skills-tab.tsx';
import { useSelected } from '../state/observable.ts';
import { appNeedsHelp } from '../wording/local-app-wording.ts';
import { AboutTab } from './about/about-tab.tsx';
import { AccountTab } from './account/account-tab.tsx';
import { AppearanceTab } from './appearance/appearance-tab.tsx';
import { AppsTab } from './applications/apps-tab.tsx';
import { useLocalApps } from './applications/use-local-apps.ts';
import { BrowserSettingsTab } from './browser/browser-settings-tab.tsx';
import { DataAdminTab } from './data/data-admin-tab.tsx';
import { GroupsTab } from './departments/groups-tab.tsx';
import { ModelsAdminTab } from './models/models-admin-tab.tsx';
import { UsersTab } from './people/users-tab.tsx';
import { SETTINGS_DIALOG_MARK } from './settings-opening.ts';
import {
  DEFAULT_SETTINGS_TAB,
  resolveActiveTab,
  type SettingsTabId,
  settingsGroupsFor,
  settingsTabsFor,
  TAB_TITLE,
} from './settings-tabs.ts';

interface SettingsProps {
  readonly state: SessionState;
  /**
   * With null the person gets the common tabs, and the administration only if they manage a group.
   */
  readonly role: Role | null;
  readonly ownGroups: readonly OwnGroup[];
  /** Whoever is signed in. */
  readonly selfId: string | null;
  /**
   * Read once, when the dialog mounts; a later change doesn't move an open dialog.
   */
  readonly defaultTab?: SettingsTabId;
  readonly defaultConnectorId?: string | null;
  readonly connectors: ConnectorList;
  /** A release came out that the person hasn't read of yet. */
  readonly aboutHasNews: boolean;
  readonly onAboutSeen: () => void;
  readonly onClose: () => void;
  readonly onLogout: () => void;
}

/** Everything that can be set, for the person and for their organisation. Lives as long as it is open. */
export function Settings(props: SettingsProps) {
  const { state, role, ownGroups, selfId, defaultTab = DEFAULT_SETTINGS_TAB, defaultConnectorId = null } = props;
  // Disabled tabs are still in this list; `resolveActiveTab` is what passes over them.
  const own = settingsTabsFor(role, ownGroups);
  // A default that the person doesn't have is replaced before the first drawing, so the effect
  // below has nothing to report: a member sent to 'users' simply starts at 'account'.
  const [chosen, choose] = useState(() => resolveActiveTab(defaultTab, own));
  /** How often a section was gone to: the open one leads back to its own first screen. */
  const [visit, setVisit] = useState(0);
  // `note` reaches the pages through GuardedArea, and `question` is drawn inside the dialog's
  // content. While something is unsaved, the active tab below stays the chosen one.
  const { isUnsaved, leave, question, note } = useAreaGuard();
  // A tab goes with the right to it, but nobody's writing goes with the tab.
  const active = isUnsaved ? chosen : resolveActiveTab(chosen, own);
  // Runs its course when the chosen tab has gone: chosen is 'users', active has become 'account'.
  // Writing the fallback into the state makes the two equal again, so the next run stops at the
  // first line. Without it the old tab would spring back as soon as the right returned. The
  // message still names the lost tab, because `chosen` here is the value of the render that
  // started the effect.
  useEffect(() => {
    if (active === chosen) return;
    choose(active);
    toast({ title: 'Ваши права изменились', description: `Раздел «${TAB_TITLE[chosen]}» вам больше недоступен.` });
  }, [active, chosen]);
  // The count goes up even for the tab that is already open: the key turns from 'groups 0' into
  // 'groups 1', and the page starts over. It throws away what the page holds, so call it through
  // `leave`.
  const goTo = (id: SettingsTabId) => {
    choose(id);
    setVisit(visit + 1);
  };
  // Read here and not in the tab of apps, because the mark beside its button has to show while
  // another tab is open.
  const apps = useLocalApps(undefined, active);
  const hasStaleAccess = useSelected(props.connectors, ({ views }) => staleAccess(views));

  // An entry is false when there is nothing to tell, and tabs that have no mark are absent. Both
  // become null at the button, which is what `Mark` expects.
  const marks: Partial<Record<SettingsTabId, TabMark | false>> = {
    connectors: hasStaleAccess && { name: 'Доступ пора подключить заново', look: 'bg-destructive' },
    apps: apps.some(appNeedsHelp) && { name: 'Приложению нужна помощь', look: 'bg-destructive' },
    about: props.aboutHasNews && { name: 'Есть новое', look: 'bg-primary' },
  };
  // Functions, so that only the active page's element is made. The full Record makes the type
  // checker ask for a page when an id is added to TAB_TITLE.
  const tabs: Readonly<Record<SettingsTabId, () => ReactNode>> = {
    account: () => <AccountTab state={state} onLogout={props.onLogout} />,
    appearance: () => <AppearanceTab />,
    skills: () => <SkillsTab role={role} ownGroups={ownGroups} />,
    browser: () => <BrowserSettingsTab />,
    about: () => <AboutTab serverOrigin={state.serverOrigin} onSeen={props.onAboutSeen} />,
    // The wanted connector counts only until somebody goes to a tab. From visit 1 on it is null,
    // so coming back here doesn't open the same connector again.
    connectors: () => (
      <ConnectorsTab
        connectors={props.connectors}
        role={role}
        selfId={selfId}
        openRow={visit === 0 ? defaultConnectorId : null}
      />
    ),
    apps: () => <AppsTab rows={apps} />,
    users: () => <UsersTab role={role} selfId={selfId} />,
    groups: () => <GroupsTab selfId={selfId} />,
    'models-admin': () => <ModelsAdminTab selfId={selfId} />,
    'skills-admin': () => <SkillsAdminTab ownGroups={ownGroups} role={role} selfId={selfId} />,
    'presets-admin': () => <PresetsAdminTab selfId={selfId} />,
    'data-admin': () => <DataAdminTab />,
  };

  // The dialog is drawn open for as long as this component is mounted. A wish to close it ends in
  // `onClose`, and the owner then has to take the component away.
  return (
    <Dialog open onOpenChange={() => leave(props.onClose)}>
      <DialogContent
        aria-describedby={undefined}
        className="h-180 max-w-260 flex-row gap-0 overflow-hidden p-0"
        {...{ [SETTINGS_DIALOG_MARK]: '' }}
      >
        <DialogTitle className="sr-only">Настройки</DialogTitle>
        <nav
          aria-label="Разделы настроек"
          className="flex w-52 shrink-0 flex-col gap-4 overflow-y-auto border-r border-border bg-sidebar px-3 pt-5 pb-3"
        >
          {settingsGroupsFor(role, ownGroups).map(({ heading, tabs }) => (
            <section key={heading} aria-label={heading}>
              <h3 className="px-2.5 pb-1 text-caption font-medium text-muted-foreground">{heading}</h3>
              {tabs.map(({ id, label, icon: Icon, disabled = false }) => (
                <button
                  key={id}
                  type="button"
                  disabled={disabled}
                  aria-current={id === active ? 'page' : undefined}
                  onClick={() => leave(() => goTo(id))}
                  className="flex h-9 w-full items-center gap-2.5 rounded-control px-2.5 text-left text-small -outline-offset-2 transition-colors hover:bg-border/50 disabled:text-muted-foreground disabled:opacity-60 aria-[current=page]:bg-border aria-[current=page]:font-medium"
                >
                  <Icon aria-hidden="true" size={16} className="shrink-0 text-muted-foreground" />
                  <span className="truncate">{label}</span>
                  {disabled && <span className="ml-auto text-caption">скоро</span>}
                  <Mark mark={marks[id] || null} />
                </button>
              ))}
            </section>
          ))}
        </nav>
        <div className="flex min-w-0 flex-1 flex-col">
          <h2 className="flex h-15 shrink-0 items-center border-b border-border px-6 font-semibold">
            {TAB_TITLE[active]}
          </h2>
          <div key={`${active} ${visit}`} className="relative min-h-0 flex-1 overflow-y-auto px-6 py-5">
            <GuardedArea value={note}>{tabs[active]()}</GuardedArea>
          </div>
        </div>
        {question}
      </DialogContent>
    </Dialog>
  );
}

/**
 * `name` is read aloud and shown on hover; `look` is the class that colours the dot.
 */
interface TabMark {
  readonly name: string;
  readonly look: string;
}

/**
 * The dot has no text of its own, so the image role and label are what a screen reader gets.
 */
function Mark({ mark }: { readonly mark: TabMark | null }) {
  if (mark === null) return null;
  return (
    <span
      role="img"
      aria-label={mark.name}
      title={mark.name}
      className={mergeClasses('ml-auto size-1.5 shrink-0 rounded-full', mark.look)}
    />
  );
}
