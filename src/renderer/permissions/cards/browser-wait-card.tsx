import Hand from 'lucide-react/icons/hand';
import Monitor from 'lucide-react/icons/monitor';
import type { BrowserThread } from '../../../shared/browser-thread.ts';
import { useBrowserThread } from '../../browser/use-browser-thread.ts';
import { Button } from '../../kit/button.tsx';
import type { PermissionMode } from '../permission-mode.ts';

interface BrowserWaitCardProps {
  /** Null for a chat that is only read, or none. */
  readonly sessionID: string | null;
  readonly mode: PermissionMode;
  /** Shows the tab. */
  readonly onOpen: (tabId: string) => void;
}

/** Leads to the tab in which the agent waits for the person. */
export function BrowserWaitCard({ sessionID, mode, onOpen }: BrowserWaitCardProps) {
  const waiting = browserWaiting(useBrowserThread(sessionID), mode);
  if (waiting === null) return null;
  const { tabId, text, handover } = waiting;
  const Icon = handover ? Hand : Monitor;
  return (
    <div
      role="status"
      className="mb-3 flex items-center gap-2.5 rounded-box border border-border bg-card py-2 pr-2.5 pl-4 text-small shadow-raised"
    >
      <Icon aria-hidden="true" size={18} className="shrink-0 text-muted-foreground" />
      <p className="min-w-0 flex-1">{text}</p>
      <Button look="outline" size="small" onClick={() => onOpen(tabId)}>
        Открыть
      </Button>
    </div>
  );
}

/** Where the agent decides by itself, only a page that it has handed over waits for the person. */
function browserWaiting({ tabs }: BrowserThread, mode: PermissionMode) {
  const handover = mode === 'auto';
  const tab = tabs.find((each) => (handover ? each.handover !== null : each.agentWaits));
  const text = handover ? 'Ассистент ждёт вас: проверьте данные на странице' : 'Ассистент ждёт: откройте вкладку';
  return tab ? { tabId: tab.id, text, handover } : null;
}
