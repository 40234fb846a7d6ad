/*
 * Shows a single program in full: its state and failure, the buttons that apply at the moment, the
 * steps to get it working, its warnings and what the assistant may do there. It keeps no copy of
 * the program's state: all of it comes from the row, and the buttons call the row's own functions.
 * It shares badge, logo and action button with the card, but offers the action even where the card
 * holds it back until the warning can be read.
 */
import ArrowLeft from 'lucide-react/icons/arrow-left';
import Check from 'lucide-react/icons/check';
import { useEffect, useRef } from 'react';
import { Button } from '../../kit/button.tsx';
import { AdminProgress } from '../../kit/progress-line.tsx';
import { AdminSection } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { useDelayed } from '../../state/use-delayed.ts';
import { canChooseLocation, type LocalAppRow, stepsDone } from '../../wording/local-app-wording.ts';
import { AppActionButton, AppBadge, AppLogo } from './app-card.tsx';

interface AppPageProps {
  readonly row: LocalAppRow;
  readonly onBack: () => void;
}

/**
 * In milliseconds. Work that ends sooner never brings up the message asking for patience, which
 * would only flash.
 */
const BUSY_SHOWN_AFTER_MS = 1000;

/** One program: how it stands, what it needs, and what the agent may do there. */
export function AppPage({ row, onBack }: AppPageProps) {
  const { app, status, failure, busy } = row;
  const back = useRef<HTMLButtonElement>(null);
  // The card that was pressed is no longer there, so the focus is put on the way back; without
  // this it would be lost when the page replaces the cards.
  useEffect(() => back.current?.focus(), []);
  // `busy` is tested again where the message is shown, so it goes as soon as the work ends,
  // whenever the delayed value follows.
  const takesLong = useDelayed(busy, BUSY_SHOWN_AFTER_MS);
  // Null means there is no progress to tell, and the list is left out. Zero is a real answer, with
  // the first step current, hence the comparison with null below.
  const done = stepsDone(row);
  // A recheck is offered only for a program that supports it and whose state is known, but neither
  // «on» nor «unavailable». With `not_checked` the button reads as a first check, otherwise as a
  // repeated one. Testing `status` here also lets the markup below read `status.state` without
  // another check for null.
  const canRecheck = app.recheck && status && status.state !== 'on' && status.state !== 'unavailable';
  return (
    <div className="flex flex-col gap-5">
      <Button ref={back} size="small" onClick={onBack} className="-ml-2.5 self-start text-muted-foreground">
        <ArrowLeft aria-hidden="true" size={16} />
        Все приложения
      </Button>
      <div className="flex items-center gap-3">
        <AppLogo app={app} large />
        <h3 className="font-semibold">{app.name}</h3>
        <AppBadge row={row} />
        <AdminProgress message={takesLong && busy ? (app.patience ?? null) : null} />
      </div>
      <div className="flex flex-col gap-3 rounded-card border border-border p-4 empty:hidden">
        {status && <p>{status.message}</p>}
        <AdminNotice message={failure} />
        <div className="flex flex-wrap gap-2 empty:hidden">
          <AppActionButton row={row} />
          {canRecheck && (
            <Button look="outline" off={busy} onClick={row.recheck}>
              {status.state === 'not_checked' ? `Проверить ${app.name}` : 'Проверить снова'}
            </Button>
          )}
          {canChooseLocation(row) && (
            <Button look="outline" off={busy} onClick={row.chooseLocation}>
              Указать, где лежит {app.name}
            </Button>
          )}
        </div>
      </div>
      {app.steps && done !== null && <Steps steps={app.steps} done={done} />}
      {app.warning && (
        <div
          role="note"
          aria-label="Что важно знать"
          className="flex flex-col gap-2 rounded-card bg-destructive-surface p-4 text-small text-destructive"
        >
          {app.warning.map((paragraph) => (
            <p key={paragraph}>{paragraph}</p>
          ))}
        </div>
      )}
      <AdminSection title="Что может ассистент">
        <ul className="divide-y divide-border">
          {app.capabilities.map(({ what, who, asks }) => (
            <li key={what} className="grid grid-cols-[3fr_2fr] gap-6 py-2">
              <span>{what}</span>
              <span className={asks ? 'font-medium' : 'text-muted-foreground'}>{who}</span>
            </li>
          ))}
        </ul>
      </AdminSection>
    </div>
  );
}

interface StepsProps {
  /**
   * Each text is also the React key of its line, so no two steps of a program may read the same.
   */
  readonly steps: readonly string[];
  /** How many of them, from the first. */
  readonly done: number;
}

/**
 * With three steps and `done` at 1, the first has a tick, the second is numbered 2 and marked as
 * current, and the third is a plain 3. When `done` equals the number of steps, all have ticks and
 * none is current.
 */
function Steps({ steps, done }: StepsProps) {
  return (
    <ol aria-label="Что нужно для работы" className="flex flex-col gap-2">
      {steps.map((step, index) => (
        <li
          key={step}
          aria-current={index === done ? 'step' : undefined}
          className="flex items-center gap-2.5 text-muted-foreground aria-[current=step]:font-medium aria-[current=step]:text-foreground"
        >
          <span className="flex size-6 shrink-0 items-center justify-center rounded-full border border-border text-caption tabular-nums">
            {index < done ? <Check role="img" aria-label="готово" size={14} className="text-positive" /> : index + 1}
          </span>
          {step}
        </li>
      ))}
    </ol>
  );
}
