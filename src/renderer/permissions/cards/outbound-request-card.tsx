/*
 * Asks before a request goes out to the internet after the agent has read the person's pages. The
 * sentence names the action and site, and below it the card shows the address and, where one can
 * be parsed, its host. The address box is shared with AgentSiteRequestCard.
 */
import Globe from 'lucide-react/icons/globe';
import { ExactText } from '../exact-text.tsx';
import type { PermissionRequest } from '../permission-request.ts';
import { RequestCard, type RequestCardProps } from './request-card.tsx';

/** What the agent has read in the person's pages could leave with the request. */
export function OutboundRequestCard({ request, ...answering }: RequestCardProps<'once' | 'site' | 'reject'>) {
  const { url, detail, outbound } = request;
  const site = outbound?.site ?? null;
  // Without a URL the detail of the request is shown in its place, but the host is only ever taken
  // from the URL.
  const address = url ?? detail;
  const host = hostOf(url);
  return (
    <RequestCard
      icon={Globe}
      label="Ассистент хочет выйти в интернет"
      answers={[
        ['once', 'Разрешить раз'],
        ...(site === null ? [] : [['site', 'Для этого сайта'] as const]),
        ['reject', 'Отклонить'],
      ]}
      {...answering}
    >
      <p className="wrap-anywhere">
        Ассистент хочет <b className="font-semibold">{actionOf(request, site)}</b> — после чтения ваших страниц
      </p>
      {address !== null && <Address address={address} />}
      {host !== null && <p className="wrap-anywhere text-muted-foreground">Адрес ведёт на сайт {host}</p>}
    </RequestCard>
  );
}

export function Address({ address }: { readonly address: string }) {
  return <ExactText aria-label="Адрес" text={address} className="max-h-20 px-2.5 py-1.5 text-caption" />;
}

/**
 * A search is worded without a site even if one is known. Otherwise entering data goes before
 * opening, and a general word stands in for a missing site.
 */
function actionOf({ kind, agentSite }: PermissionRequest, site: string | null): string {
  if (kind === 'websearch') return 'искать в интернете';
  if (agentSite?.input) return `ввести данные на ${site ?? 'сайте'}`;
  return `открыть ${site ?? 'страницу в интернете'}`;
}

function hostOf(address: string | null): string | null {
  return address !== null && URL.canParse(address) ? new URL(address).hostname || null : null;
}
