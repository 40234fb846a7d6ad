/*
 * Shows an update as a titled card with one button, or nothing when `updateView` returns no view.
 * The update state, `boxNewer` and the number of running turns go into `updateView`, which settles
 * the title, tone, hint and button. A press follows the button's command: it either defers the
 * update or applies it at once, and a failed attempt opens the tooltip with its message.
 */
import CircleArrowUp from 'lucide-react/icons/circle-arrow-up';
import Clock from 'lucide-react/icons/clock';
import Download from 'lucide-react/icons/download';
import { useId, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../kit/tooltip.tsx';
import { useUpdate } from '../use-update.ts';
import { type UpdateView, updateView } from './update-view.ts';

const ICON_COLOR: Readonly<Record<UpdateView['tone'], string>> = {
  primary: 'text-primary',
  warning: 'text-attention',
  waiting: 'text-muted-foreground',
};

/** Offers the newer version of the program, and says when the server needs one. */
export function UpdateCard({ runningTurns }: { readonly runningTurns: number }) {
  const { state, boxNewer, apply, applyWhenIdle } = useUpdate();
  const [failure, setFailure] = useState<string | null>(null);
  // Whether the tooltip is open, kept apart from `failure`: closing it leaves the message in
  // place, to be seen when it next opens.
  const [told, setTold] = useState(false);
  const [busy, setBusy] = useState(false);
  const title = useId();
  const view = updateView(state, boxNewer, runningTurns);
  // Stands after the hooks, which React needs in the same order on each render, with a view or
  // without.
  if (!view) return null;

  const { tone, button } = view;
  // A failure takes the place of the hint until an attempt succeeds. With neither, `text` is null
  // and the tooltip stays shut even while `told` is true.
  const text = failure ?? view.hint;
  const update = async () => {
    // Deferring touches neither `busy` nor `failure`; a rejection goes to the console.
    if (button.command === 'defer') return applyWhenIdle().catch(console.error);
    setBusy(true);
    const outcome = await apply();
    setBusy(false);
    // A failure stores its message and opens the tooltip in the same step; a success clears both,
    // so an old message doesn't outlive it.
    setFailure(outcome.ok ? null : outcome.message);
    setTold(!outcome.ok);
  };
  const Icon = tone === 'waiting' ? Clock : CircleArrowUp;

  return (
    <Tooltip open={told && text !== null} onOpenChange={setTold}>
      <TooltipTrigger asChild>
        <section
          aria-labelledby={title}
          className={mergeClasses(
            'flex flex-col gap-2 rounded-card border bg-card p-2',
            tone === 'warning' ? 'border-attention/60' : 'border-border',
          )}
        >
          <p id={title} className="flex items-center gap-2 px-0.5 text-small font-medium">
            <Icon aria-hidden="true" size={16} className={mergeClasses('shrink-0', ICON_COLOR[tone])} />
            <span className="min-w-0 wrap-anywhere">{view.title}</span>
          </p>
          <Button
            size="small"
            look={button.look}
            disabled={button.command === null}
            off={busy}
            onClick={update}
            className={
              tone === 'warning' && button.look === 'primary' ? 'bg-attention text-card hover:bg-attention/90' : ''
            }
          >
            {button.download && <Download aria-hidden="true" size={14} />}
            {button.label}
          </Button>
        </section>
      </TooltipTrigger>
      <TooltipContent side="top">{text}</TooltipContent>
    </Tooltip>
  );
}
