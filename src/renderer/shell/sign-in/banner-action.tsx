/*
 * Offers an update according to the phase that `useUpdate` reports: nothing when there is none, a
 * progress label during the download, and a button in the remaining phases. The button runs
 * `apply` and tells a failure in its own tooltip.
 */
import { useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../kit/tooltip.tsx';
import { useUpdate } from '../update/use-update.ts';

const FAILED = 'Не удалось обновить. Попробуйте ещё раз.';

/** Brings the newer version of the program, where there is one. */
export function BannerAction() {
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

function ApplyButton({ label, apply }: { label: string; apply: ReturnType<typeof useUpdate>['apply'] }) {
  const [failure, setFailure] = useState<string | null>(null);
  // Kept apart from `failure`: dismissing the tooltip resets only this, so the text is still there
  // when the pointer comes back to the button.
  const [told, setTold] = useState(false);
  const update = async () => {
    // A rejection becomes the same kind of result as a reported failure, with the general text for
    // its message.
    const result = await apply().catch(() => ({ ok: false, message: FAILED }) as const);
    setFailure(result.ok ? null : result.message);
    setTold(!result.ok);
  };
  // Hovering alone opens nothing until an attempt has failed, as there is no text to show.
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
