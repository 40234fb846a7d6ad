/*
 * Draws the menu level that lists the connectors a preset needs, between an entry that leads back
 * and one that opens the settings. It holds no state: the rows come from the parent, and presses
 * go back to it through three callbacks. The arrow keys go through the buttons inside MenuEntries,
 * so a row is a stop only while it has an action button; one that works shows a tick and is passed
 * over.
 */
import Check from 'lucide-react/icons/check';
import ChevronLeft from 'lucide-react/icons/chevron-left';
import Settings from 'lucide-react/icons/settings';
import { ConnectorAvatar } from '../../connectors/connector-avatar.tsx';
import type { PresetConnection, PresetConnections } from '../../connectors/connector-help.ts';
import { Button } from '../../kit/button.tsx';
import { MenuDivider, MenuEntries, MenuEntry } from './menu-entries.tsx';

interface PresetConnectorsProps {
  readonly needed: PresetConnections;
  readonly onBack: () => void;
  /**
   * Takes the id of the row whose button was pressed.
   */
  readonly onConnect: (id: string) => void;
  readonly onSettings: () => void;
}

/** The connectors that the chat's preset needs, and how it stands with each. */
export function PresetConnectors({ needed: { title, rows }, onBack, onConnect, onSettings }: PresetConnectorsProps) {
  // True for an empty list as well, so the line about the preset is then muted, not red.
  const allWork = rows.every(({ action }) => action === null);
  return (
    <MenuEntries>
      <MenuEntry icon={<ChevronLeft />} aria-label="Назад" onClick={onBack}>
        Коннекторы
      </MenuEntry>
      <MenuDivider />
      <p className={`px-2.5 py-1.5 text-caption ${allWork ? 'text-muted-foreground' : 'text-destructive'}`}>
        Нужны пресету «{title}»
      </p>
      {rows.map((row) => (
        <PresetConnector key={row.id} row={row} onConnect={() => onConnect(row.id)} />
      ))}
      <MenuDivider />
      <MenuEntry icon={<Settings />} onClick={onSettings}>
        Все коннекторы в настройках
      </MenuEntry>
    </MenuEntries>
  );
}

function PresetConnector({ row, onConnect }: { readonly row: PresetConnection; readonly onConnect: () => void }) {
  // The action is both the state and the text: null means connected, anything else is the button's
  // caption. It is joined with the name in the button's label, as several rows may show the same
  // caption.
  const { name, label, action } = row;
  return (
    <div
      className={`my-0.5 flex items-center gap-2.5 rounded-control px-2.5 py-1.5 ${action ? 'bg-destructive-surface' : ''}`}
    >
      <ConnectorAvatar name={name} />
      <span className="min-w-0 flex-1">
        <span className="block truncate">{name}</span>
        <span className={`block truncate text-caption ${action ? 'text-destructive' : 'text-muted-foreground'}`}>
          {label}
        </span>
      </span>
      {action === null ? (
        <Check role="img" aria-label="Подключён" size={16} className="shrink-0 text-positive" />
      ) : (
        <Button role="menuitem" look="outline" size="small" aria-label={`${action} ${name}`} onClick={onConnect}>
          {action}
        </Button>
      )}
    </div>
  );
}
