/*
 * Shows which version of a dashboard is on the screen, with a button on either side to step
 * through the others. The targets come ready in `steps`: a null target switches its button off,
 * and `stepHint` turns the same target and the loading state into the tooltip that says where the
 * button leads or why it can't.
 */
import ChevronLeft from 'lucide-react/icons/chevron-left';
import ChevronRight from 'lucide-react/icons/chevron-right';
import type { ReactNode } from 'react';
import { Button } from '../../kit/button.tsx';
import { Hint } from '../../kit/tooltip.tsx';
import type { VersionSteps } from './picture-history.ts';
import { versionLabel } from './shelf.ts';

export const VERSIONS_OFFLINE = 'Нет связи с сервером, другие версии сейчас недоступны';

/**
 * Without a total only the version is shown, as «версия 3»; a total of 5 makes it «версия 3 из 5».
 * The live region lets screen readers announce a step.
 */
export function VersionBadge({ version, total = null }: { readonly version: number; readonly total?: number | null }) {
  return (
    <span aria-live="polite" className="px-1 text-small whitespace-nowrap text-muted-foreground tabular-nums">
      {versionLabel(version)}
      {total !== null && ` из ${total}`}
    </span>
  );
}

interface VersionStepperProps {
  readonly version: number;
  readonly steps: VersionSteps;
  readonly onGo: (version: number) => void;
}

/** Leads through the versions of a dashboard. */
export function VersionStepper({ version, steps, onGo }: VersionStepperProps) {
  const { back, forward, total } = steps;
  const step = (to: number | null, label: string, icon: ReactNode) => (
    <Hint text={stepHint(steps, to, label === BACK)} side="bottom">
      <Button
        size="icon"
        aria-label={label}
        off={to === null}
        onClick={() => to !== null && onGo(to)}
        // One that is off still says why.
        className="size-7 text-muted-foreground hover:text-foreground aria-disabled:pointer-events-auto aria-disabled:cursor-default aria-disabled:opacity-40 aria-disabled:hover:bg-transparent"
      >
        {icon}
      </Button>
    </Hint>
  );
  return (
    <fieldset aria-label="Версии дашборда" className="flex shrink-0 items-center">
      {step(back, BACK, <ChevronLeft aria-hidden="true" size={16} />)}
      <VersionBadge version={version} total={total} />
      {step(forward, 'Следующая версия', <ChevronRight aria-hidden="true" size={16} />)}
    </fieldset>
  );
}

/**
 * Both names the back button and tells `step` its direction, so the forward label must differ from
 * it.
 */
const BACK = 'Предыдущая версия';

/**
 * A target is looked at before the state: offline with latest 5, a step to 5 offers the return to
 * the latest, and one to 3 still names version 3. Only without a target does the state explain
 * why, and the first or last version is named when it is neither offline nor loading.
 */
function stepHint({ state, latest }: Pick<VersionSteps, 'state' | 'latest'>, to: number | null, isBack: boolean) {
  if (to !== null && to === latest && state === 'offline') return 'Вернуться к последней версии';
  if (to !== null) return `${isBack ? 'Назад' : 'Вперёд'} к версии ${to}`;
  if (state === 'offline') return VERSIONS_OFFLINE;
  if (state === 'loading') return 'Загружаем версии…';
  return isBack ? 'Это первая версия' : 'Это последняя версия';
}
