import CircleArrowUp from 'lucide-react/icons/circle-arrow-up';
import { hostOf } from '../host-of.ts';
import { BannerAction } from './banner-action.tsx';
import type { ServerState } from './use-server-check.ts';

interface ServerNoticeProps {
  readonly origin: string;
  readonly locked: boolean;
  readonly server: ServerState;
}

/** What stands in the way of working with this server. */
export function ServerNotice({ origin, locked, server }: ServerNoticeProps) {
  if (server.status === 'down') {
    return (
      <p role="alert" className="text-destructive">
        Сервер {hostOf(origin)} не отвечает. {!locked && <span className="inline-block">Выберите другой внизу.</span>}
      </p>
    );
  }
  if (server.boxNewer) {
    return (
      <div role="status" className="-mx-6 flex items-center gap-2.5 rounded-control bg-muted py-1 pr-2 pl-3 text-left">
        <CircleArrowUp aria-hidden="true" size={18} className="shrink-0 text-primary" />
        Сервер обновился, а приложение нет. Обновите Orvanta
        <BannerAction />
      </div>
    );
  }
  return server.notice && <p role="status">{server.notice}</p>;
}
