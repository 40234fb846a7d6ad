/*
 * Shows the versions of the program and the assistant, the server's origin and the release
 * history, with a contract notice on top when there is one. The tab doesn't wait for the
 * application info but draws with defaults until it is known. The release history loads on its own
 * and reports through onSeen, which is only passed on here.
 */
import { OrvantaMark } from '../../kit/orvanta-mark.tsx';
import { useApplicationInfo } from '../../state/use-application-info.ts';
import { buildAboutInfo } from '../../wording/about-wording.ts';
import { ReleaseHistory } from './release-history.tsx';

interface AboutTabProps {
  readonly serverOrigin: string;
  /** The releases have been marked seen. */
  readonly onSeen: () => void;
}

export function AboutTab({ serverOrigin, onSeen }: AboutTabProps) {
  const known = useApplicationInfo();
  const { appVersion = '', engineVersion = '', contractNotice = null } = known ?? {};
  const info = buildAboutInfo({ appVersion, engineVersion, serverOrigin });
  return (
    <div className="flex flex-col gap-6">
      {contractNotice && (
        <p role="status" className="rounded-control bg-destructive-surface px-3 py-2 text-small text-destructive">
          {contractNotice}
        </p>
      )}
      <div className="flex flex-col gap-3">
        <p className="flex items-center gap-2 font-semibold">
          <OrvantaMark size={18} />
          Orvanta
        </p>
        <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-6 gap-y-1.5">
          <Row label="Версия приложения" value={info.appVersion} />
          <Row label="Версия ассистента" value={info.engineVersion} />
          <Row label="Сервер" value={info.serverOrigin} />
        </dl>
      </div>
      <ReleaseHistory onSeen={onSeen} />
      <p className="text-small text-muted-foreground">Документация — скоро.</p>
    </div>
  );
}

/**
 * Returns a fragment because the grid of the surrounding dl places dt and dd as its own children,
 * labels in one column and values in the other. A long value is cut off; its title still gives it
 * in full.
 */
function Row({ label, value }: { readonly label: string; readonly value: string }) {
  return (
    <>
      <dt className="text-muted-foreground">{label}</dt>
      <dd title={value} className="truncate tabular-nums">
        {value}
      </dd>
    </>
  );
}
