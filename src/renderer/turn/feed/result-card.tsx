/*
 * Shows a card with the title of a changed document, the number of corrections and how often
 * Ctrl+Z has to be pressed. Both numbers get their Russian word form from pluralRu.
 */
import FileText from 'lucide-react/icons/file-text';
import { pluralRu } from '../../../shared/plural-ru.ts';
import type { EditResult } from '../view/answer-cards.ts';

/** What an answer changed in one Word document, and how to take it back. */
export function ResultCard({ result: { title, changes, undos } }: { result: EditResult }) {
  const changed = `${changes} ${pluralRu(changes, ['исправление', 'исправления', 'исправлений'])}`;
  // A single undo needs no number, so the line ends with «Ctrl+Z»; three give «Ctrl+Z 3 раза». The
  // leading space belongs to the string, as the markup puts none there.
  const times = undos === 1 ? '' : ` ${undos} ${pluralRu(undos, ['раз', 'раза', 'раз'])}`;
  const name = title === null ? 'Документ Word' : `«${title}»`;
  return (
    <div data-result-card="" className="flex items-center gap-3 rounded-card border border-border bg-card px-3 py-2">
      <FileText aria-hidden="true" size={20} className="shrink-0 text-muted-foreground" />
      <div className="min-w-0 text-small">
        <p title={name} className="truncate font-medium">
          {name}
        </p>
        <p className="text-muted-foreground">
          {changed} · для отмены в документе используйте Ctrl+Z{times}
        </p>
      </div>
    </div>
  );
}
