/*
 * Draws a static pill; the icon is hidden from screen readers, so the word alone carries the
 * meaning.
 */
import Ghost from 'lucide-react/icons/ghost';

/** Beside the title of a temporary chat. */
export function TemporaryHeaderMark() {
  return (
    <span
      data-temporary-pill
      className="inline-flex h-6 shrink-0 items-center gap-1 rounded-full bg-temporary/12 px-2 text-caption font-medium text-temporary"
    >
      <Ghost aria-hidden="true" size={14} />
      Временный
    </span>
  );
}
