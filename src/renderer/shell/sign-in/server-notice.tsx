/*
 * Picks the one message that matters most about the chosen server and draws it above all lesser
 * ones. The checks in ServerNotice go from the most pressing to the least, and the first that
 * applies returns: no address, refused certificate, silence, a server newer than the program, then
 * a plain notice. For a newer server the banner also offers the update, following the phases that
 * useUpdate reports.
 */
import CircleArrowUp from 'lucide-react/icons/circle-arrow-up';
import { useState } from 'react';
import type { CertificateFault } from '../../../shared/session-state.ts';
import { Button } from '../../kit/button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../kit/tooltip.tsx';
import { SESSION_GONE } from '../../wording/catalogue-refusals.ts';
import { hostOf } from '../../wording/host-of.ts';
import { useUpdate } from '../use-update.ts';
import type { ServerState } from './use-server-check.ts';

interface ServerNoticeProps {
  readonly origin: string;
  readonly locked: boolean;
  readonly server: ServerState;
  /** It has ended the person's session. */
  readonly hasExpired: boolean;
}

const CERTIFICATE_TEXT: Readonly<Record<CertificateFault, string>> = {
  untrusted:
    'Компьютер не доверяет сертификату сервера. Попросите администратора установить его и перезапустите Orvanta.',
  out_of_date:
    'Сертификат сервера просрочен или ещё не действует. Проверьте дату на компьютере или сообщите администратору.',
  other_address: 'Сертификат выдан не для этого адреса. Проверьте адрес сервера или сообщите администратору.',
};

/** What stands in the way of working with this server. */
export function ServerNotice({ origin, locked, server, hasExpired }: ServerNoticeProps) {
  if (origin === '') return <p>Укажите внизу адрес сервера вашей организации.</p>;
  // Has to come before the plain 'down' below, which would otherwise call a server silent although
  // its certificate was the trouble.
  if (server.status === 'down' && server.certificate) {
    return (
      <p role="alert" className="text-destructive">
        {CERTIFICATE_TEXT[server.certificate]}
      </p>
    );
  }
  // With a locked address the hint to choose another server is left out, since there is no picker
  // to choose it in.
  if (server.status === 'down') {
    return (
      <p role="alert" className="text-destructive">
        Сервер {hostOf(origin)} не отвечает. {!locked && <span className="inline-block">Выберите другой внизу.</span>}
      </p>
    );
  }
  // Takes the place of server.notice, so the two are not shown together.
  if (server.boxNewer) {
    return (
      <div role="status" className="-mx-6 flex items-center gap-2.5 rounded-control bg-muted py-1 pr-2 pl-3 text-left">
        <CircleArrowUp aria-hidden="true" size={18} className="shrink-0 text-primary" />
        Сервер обновился, а приложение нет. Обновите Orvanta
        <BannerAction />
      </div>
    );
  }
  // The server's own notice wins over the ended session. With neither, notice is null and nothing
  // is drawn.
  const notice = server.notice ?? (hasExpired ? SESSION_GONE : null);
  return notice && <p role="status">{notice}</p>;
}

/** Brings the newer version of the program, where there is one. */
function BannerAction() {
  // The phase decides: 'none' gives no button, 'downloading' gives the percentage, and whatever
  // else is left gives the button. Its label tells a download by link from an update in place.
  const { state, apply } = useUpdate();
  if (state.phase === 'none') return null;
  if (state.phase === 'downloading') return <Download version={state.version} percent={state.percent} />;
  return <ApplyButton label={state.delivery === 'link' ? 'Скачать' : 'Обновить'} apply={apply} />;
}

function Download({ version, percent }: { version: string; percent: number }) {
  return (
    <Tooltip>
      <TooltipTrigger className="shrink-0 cursor-default text-muted-foreground">Скачивается…</TooltipTrigger>
      <TooltipContent>
        Скачивается обновление {version} — {percent}%
      </TooltipContent>
    </Tooltip>
  );
}

/**
 * Shows a failed update in a tooltip on the button itself. The text and its visibility are kept
 * apart: the tooltip can be closed and opened again while the message stays. Without a failure,
 * told may turn true on hover, but the null text keeps the tooltip shut.
 */
function ApplyButton({ label, apply }: { label: string; apply: ReturnType<typeof useUpdate>['apply'] }) {
  const [failure, setFailure] = useState<string | null>(null);
  const [told, setTold] = useState(false);
  const update = async () => {
    const result = await apply();
    setFailure(result.ok ? null : result.message);
    setTold(!result.ok);
  };
  return (
    <Tooltip open={told && failure !== null} onOpenChange={setTold}>
      <TooltipTrigger asChild>
        <Button size="small" look="primary" onClick={update}>
          {label}
        </Button>
      </TooltipTrigger>
      <TooltipContent>{failure}</TooltipContent>
    </Tooltip>
  );
}
