/*
 * Lists the sites and lets the person take one out. The hook at the end merges three sources into
 * one state: a read on mount, lists pushed by the browser side, and the person's own removals. A
 * failed read is shown where the list would be, while a failed removal is told above the list,
 * which stays as it was.
 */
import X from 'lucide-react/icons/x';
import { useEffect, useId, useRef, useState } from 'react';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { agentSiteLabel } from '../../../shared/site-address.ts';
import { Button } from '../../kit/button.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { bridge } from '../../page-bridge.ts';

const AGENT_SITES_FAILED = 'Не удалось загрузить список сайтов. Попробуйте открыть настройки ещё раз.';
const AGENT_SITE_NOT_FORGOTTEN = 'Не удалось убрать сайт из списка. Попробуйте ещё раз.';

/** Where the agent acts without asking. Sites come into it by the answer «Всегда» to a question of the agent's. */
export function AgentSitesList() {
  const { sites, failure, forget } = useAgentSites();
  const heading = useId();
  const section = useRef<HTMLElement>(null);
  // Removing a site unmounts the very button that was pressed; the heading's `tabIndex` of -1 lets
  // a script put the focus there.
  useKeptFocus(section, 'h3', 'li');
  return (
    <section ref={section} aria-labelledby={heading} className="flex flex-col gap-2 py-3">
      <div>
        <h3 id={heading} tabIndex={-1} className="outline-none">
          Всегда разрешённые сайты
        </h3>
        <p className="text-small text-muted-foreground">
          В режиме «Ручной» ассистент работает на этих сайтах без вопроса
        </p>
      </div>
      <AdminNotice message={failure} />
      {sites && !sites.ok && <p className="text-small text-destructive">{sites.reason}</p>}
      {sites?.ok && sites.value.length === 0 && <p className="text-small text-muted-foreground">Пока нет ни одного</p>}
      {sites?.ok && sites.value.length > 0 && (
        <ul aria-labelledby={heading} className="divide-y divide-border rounded-control border border-border">
          {sites.value.map((site) => (
            <li key={site} className="flex items-center justify-between gap-3 py-1 pr-1 pl-3">
              <span className="truncate" title={site}>
                {agentSiteLabel(site)}
              </span>
              <Button
                size="icon"
                aria-label={`Убрать ${agentSiteLabel(site)}`}
                onClick={() => void forget(site)}
                className="text-muted-foreground hover:text-foreground"
              >
                <X aria-hidden="true" size={16} />
              </Button>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

function useAgentSites() {
  // Null until the read or a push brings something, and then nothing shows under the heading; an
  // empty list has words of its own.
  const [sites, setSites] = useState<Result<readonly string[]> | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  useEffect(() => {
    const { browser } = bridge();
    let isShown = true;
    // Subscribed before the read starts, so that a list pushed during the read can stand in for it
    // if it fails.
    const stop = browser.onAgentSitesChanged((pushed) => setSites(success(pushed)));
    const read = async () => {
      const answer = await browser.agentSites().catch(() => refusal(AGENT_SITES_FAILED));
      // A list that was pushed meanwhile is worth more than no answer.
      if (isShown) setSites((pushed) => (answer.ok || !pushed ? answer : pushed));
    };
    void read();
    return () => {
      // A read can't be called off, so its late answer is dropped by this flag; pushes end with
      // `stop`.
      isShown = false;
      stop();
    };
  }, []);
  const forget = async (site: string) => {
    setFailure(null);
    const answer = await bridge()
      .browser.forgetAgentSite(site)
      .catch(() => refusal(AGENT_SITE_NOT_FORGOTTEN));
    // Leaves before the list is touched, so a site that wasn't forgotten stays visible and can be
    // tried again.
    if (!answer.ok) return setFailure(answer.reason);
    // Filters the newest list, not the one on screen at the click, since a push may have come
    // during the wait. Forgetting `a` in `a, b` leaves `b`; if the push had already dropped `a`,
    // nothing is lost.
    setSites((known) => (known?.ok ? success(known.value.filter((one) => one !== site)) : known));
  };
  return { sites, failure, forget };
}
