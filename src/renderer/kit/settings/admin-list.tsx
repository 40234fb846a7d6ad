import { type ComponentProps, type ReactNode, useId, useRef } from 'react';
import { Button } from '../button.tsx';
import { createPiece } from '../create-piece.tsx';
import { mergeClasses } from '../merge-classes.ts';
import { useKeptFocus } from '../use-kept-focus.ts';

interface AdminSectionProps {
  readonly title: string;
  readonly action?: ReactNode;
  readonly children: ReactNode;
}

export function AdminSection({ title, action, children }: AdminSectionProps) {
  const heading = useId();
  return (
    <section aria-labelledby={heading} className="flex flex-col gap-2">
      <div className="flex min-h-8 items-center justify-between gap-3">
        <h3 id={heading} className="text-caption font-medium tracking-wide text-muted-foreground uppercase">
          {title}
        </h3>
        {action}
      </div>
      {children}
    </section>
  );
}

/** Around the rows of a section. */
export const AdminList = createPiece('ul', 'admin-list', 'flex flex-col');

interface AdminRowProps {
  readonly title: ReactNode;
  readonly subtitle?: ReactNode;
  readonly badge?: ReactNode;
  readonly actions?: ReactNode;
  /** What is open under the row. */
  readonly children?: ReactNode;
  /** Takes the focus when what had it goes from the row. */
  readonly staying?: string;
}

export function AdminRow({ title, subtitle, badge, actions, children, staying = '[aria-expanded]' }: AdminRowProps) {
  const row = useRef<HTMLLIElement>(null);
  useKeptFocus(row, staying);
  return (
    <li ref={row} className="@container flex flex-col gap-3 border-b border-border py-2.5 last:border-b-0">
      <div className="flex flex-wrap items-center justify-between gap-x-4">
        <div className={mergeClasses('flex flex-1 items-center gap-2', badge ? 'min-w-64' : 'min-w-30')}>
          {typeof title === 'string' ? (
            <span title={title} className="truncate font-medium">
              {title}
            </span>
          ) : (
            title
          )}
          {badge}
        </div>
        {actions && (
          <div className="ml-auto flex flex-wrap items-center justify-end gap-1 @max-lg:order-1">{actions}</div>
        )}
        {subtitle && (
          // Under both, where it has the most room; between them where they don't fit beside each other.
          <p
            title={typeof subtitle === 'string' ? subtitle : undefined}
            className="basis-full truncate text-small text-muted-foreground"
          >
            {subtitle}
          </p>
        )}
      </div>
      {children}
    </li>
  );
}

const BADGE_TONES = {
  muted: 'bg-muted text-muted-foreground',
  ok: 'bg-positive/10 text-positive',
  warn: 'bg-destructive-surface text-destructive',
};

interface AdminBadgeProps {
  readonly tone?: keyof typeof BADGE_TONES;
  readonly children: ReactNode;
}

export function AdminBadge({ tone = 'muted', children }: AdminBadgeProps) {
  return (
    <span className={`shrink-0 rounded-[0.4em] px-1.5 py-0.5 text-caption whitespace-nowrap ${BADGE_TONES[tone]}`}>
      {children}
    </span>
  );
}

interface AdminActionProps extends Pick<ComponentProps<'button'>, 'onClick' | 'aria-label'> {
  readonly label: string;
  /** Whose action it is: a screen reader tells the rows of a list apart by it. */
  readonly about?: string;
  readonly disabled?: boolean;
  readonly tone?: 'muted' | 'warn';
  /** Whether what it opens is open, and the id of that. */
  readonly expanded?: boolean;
  readonly controls?: string;
}

/** While disabled it keeps the focus. */
export function AdminAction({
  label,
  about,
  disabled = false,
  tone = 'muted',
  expanded,
  controls,
  ...props
}: AdminActionProps) {
  return (
    <Button
      size="small"
      off={disabled}
      aria-label={about && `${label}: ${about}`}
      aria-expanded={expanded}
      aria-controls={controls}
      className={mergeClasses(
        // A short change doesn't make a whole list blink.
        'font-normal transition-opacity aria-disabled:delay-300',
        tone === 'warn' ? 'text-destructive' : 'text-muted-foreground hover:text-foreground',
      )}
      {...props}
    >
      {label}
    </Button>
  );
}

/** In the place of a list that is empty or on its way. */
export const AdminEmpty = createPiece('p', 'admin-empty', 'py-8 text-center text-balance text-muted-foreground');
