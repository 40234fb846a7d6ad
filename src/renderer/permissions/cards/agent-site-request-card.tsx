/*
 * Asks the person whether the agent may act on a website, naming the action and the site as
 * exactly as the request allows. The wording and the choice of answers both follow from the site
 * details in the request, while the frame and the sending of the answer are left to RequestCard.
 */
import Globe from 'lucide-react/icons/globe';
import { agentSiteLabel } from '../../../shared/site-address.ts';
import { type AgentSiteAsk, UNKNOWN_AGENT_SITE } from '../permission-request.ts';
import { Address } from './outbound-request-card.tsx';
import { RequestCard, type RequestCardProps } from './request-card.tsx';

/** Before the agent acts on a website. */
export function AgentSiteRequestCard({ request, ...answering }: RequestCardProps<'once' | 'always' | 'reject'>) {
  const { url, agentSite = UNKNOWN_AGENT_SITE } = request;
  const { site, host, outbound } = agentSite;
  // The lasting permission is tied to a site, so 'always' is offered only when the site is known.
  // A bare host isn't enough for it.
  return (
    <RequestCard
      icon={Globe}
      label="Ассистент просит доступ к сайту"
      answers={[
        ['once', 'Разрешить раз'],
        ...(site === null ? [] : [['always', 'Всегда для этого сайта'] as const]),
        ['reject', 'Отклонить'],
      ]}
      {...answering}
    >
      <p className="wrap-anywhere">
        Ассистент хочет <b className="font-semibold">{wish(agentSite)}</b>
        {outbound && ' — после чтения ваших страниц'}
      </p>
      {url !== null && <Address address={url} />}
      {host !== null && <p className="wrap-anywhere text-muted-foreground">Адрес ведёт на сайт {nameOf(agentSite)}</p>}
    </RequestCard>
  );
}

/**
 * The order matters: entering data is named first, even if the request is also a navigation or
 * comes from a frame. Only input can be worded without a name, so the check for null stands
 * between it and the other phrases.
 */
function wish(agentSite: AgentSiteAsk): string {
  const { input, navigation, frame } = agentSite;
  const name = nameOf(agentSite);
  if (input) return `ввести данные на ${name ?? 'сайте'}`;
  if (name === null) return 'работать на странице в интернете';
  if (navigation) return `открыть ${name}`;
  return frame ? `работать во встроенном окне ${name}` : `работать на ${name}`;
}

/**
 * The site's label wins over the host; null only when neither is known.
 */
const nameOf = ({ site, host }: AgentSiteAsk) => (site === null ? host : agentSiteLabel(site));
