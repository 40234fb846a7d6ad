/*
 * Stands in for a page that failed to load and offers the ways on. `loadProblem` turns the failure
 * code and the tab into words, a kind and perhaps a plain http address; the kind picks the icon
 * and decides between trusting the certificate and trying again. Going back depends on the tab
 * alone, and the http button on that address alone, so either can stand beside the others. With
 * none of them the row of buttons takes no room.
 */
import CircleAlert from 'lucide-react/icons/circle-alert';
import ShieldAlert from 'lucide-react/icons/shield-alert';
import ShieldX from 'lucide-react/icons/shield-x';
import type { BrowserTab } from '../../../shared/browser-thread.ts';
import { Button } from '../../kit/button.tsx';
import { type LoadProblem, loadProblem } from './load-problem.ts';

/**
 * `satisfies` makes a new kind of problem without an icon a compile error, while the keys keep
 * their exact types.
 */
const ICONS = {
  certificate: <ShieldAlert aria-hidden="true" size={32} strokeWidth={1.5} className="text-attention" />,
  closed: <ShieldX aria-hidden="true" size={32} strokeWidth={1.5} className="text-muted-foreground" />,
  failed: <CircleAlert aria-hidden="true" size={32} strokeWidth={1.5} className="text-muted-foreground" />,
} satisfies Record<LoadProblem['kind'], React.ReactNode>;

interface BrowserErrorPageProps {
  readonly tab: Pick<BrowserTab, 'url' | 'canGoBack' | 'schemeAdded'>;
  readonly failure: string;
  readonly onRetry: () => void;
  readonly onOpen: (address: string) => void;
  readonly onBack: () => void;
  readonly onTrust: () => void;
}

/** In the place of a page that didn't load. */
export function BrowserErrorPage({ tab, failure, onRetry, onOpen, onBack, onTrust }: BrowserErrorPageProps) {
  // `insecure` is the address to open over http, or null where that isn't offered.
  const { kind, title, lead, host, insecure } = loadProblem(failure, tab);
  return (
    <div role="alert" className="flex h-full flex-col items-center overflow-y-auto px-6 py-10">
      <div className="my-auto flex max-w-md flex-col items-center gap-3 text-center">
        {ICONS[kind]}
        <h2 className="text-title font-semibold tracking-tight text-balance">{title}</h2>
        <p className="text-balance text-muted-foreground wrap-anywhere">
          <Lead text={lead} host={host} />
        </p>
        <div className="mt-2 flex flex-wrap justify-center gap-2 empty:hidden">
          {tab.canGoBack && (
            <Button look="outline" onClick={onBack}>
              Назад
            </Button>
          )}
          {kind === 'certificate' && (
            <Button look="outline" onClick={onTrust}>
              Всё равно открыть
            </Button>
          )}
          {kind === 'failed' && (
            <Button look="primary" onClick={onRetry}>
              Повторить
            </Button>
          )}
          {insecure !== null && (
            <Button look="outline" onClick={() => onOpen(insecure)}>
              Открыть по http://
            </Button>
          )}
        </div>
        {insecure !== null && (
          <p className="text-caption text-balance text-muted-foreground">
            Внутренние сайты бывают открыты только по http://, без защиты соединения.
          </p>
        )}
        {kind === 'certificate' && (
          <p className="text-caption text-muted-foreground">Исключение действует до перезапуска Orvanta.</p>
        )}
      </div>
    </div>
  );
}

/**
 * Sets the host in bold inside the sentence. The text must contain the host letter for letter, as
 * its place is searched for and not checked.
 */
function Lead({ text, host }: { readonly text: string; readonly host: string | null }) {
  if (host === null) return text;
  // In «Не удалось найти wiki.example.org. Проверьте адрес.» the host starts at 17 and is 16 long,
  // so the rest goes on from 33.
  const place = text.indexOf(host);
  return (
    <>
      {text.slice(0, place)}
      <b className="font-semibold text-foreground">{host}</b>
      {text.slice(place + host.length)}
    </>
  );
}
