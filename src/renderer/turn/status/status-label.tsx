import './status-line.css';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { useCrossFade } from './use-cross-fade.ts';

interface StatusLabelProps {
  readonly label: string;
  /** Told while the pointer rests on it. */
  readonly title: string;
  /** Over several lines, where it would otherwise be cut. */
  readonly wraps: boolean;
}

export function StatusLabel({ label, title, wraps }: StatusLabelProps) {
  const { current, leaving, generation } = useCrossFade(label);
  const look = wraps ? 'block py-1 wrap-anywhere' : 'block truncate py-1';
  return (
    <span className="max-w-full min-w-0">
      <span
        key={generation}
        data-status-label=""
        title={title}
        className={mergeClasses(look, generation > 0 && 'turn-label-entering')}
      >
        {current}
      </span>
      {leaving !== null && (
        <span
          key={`leaving-${generation}`}
          aria-hidden="true"
          data-status-leaving=""
          className="turn-label-leaving pointer-events-none absolute inset-x-0 top-0 truncate py-1"
        >
          {leaving}
        </span>
      )}
    </span>
  );
}
