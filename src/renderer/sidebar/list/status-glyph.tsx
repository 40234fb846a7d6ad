/*
 * Draws a row status as a small icon or a coloured dot. Each kind draws something, even idle,
 * which gets a faint outlined dot.
 */
import CircleQuestionMark from 'lucide-react/icons/circle-question-mark';
import Globe from 'lucide-react/icons/globe';
import Hand from 'lucide-react/icons/hand';
import TriangleAlert from 'lucide-react/icons/triangle-alert';
import { mergeClasses } from '../../kit/merge-classes.ts';
import type { RowStatus } from './row-status.ts';

const SIZE = 14;

export function StatusGlyph({ status }: { status: RowStatus }) {
  switch (status.kind) {
    case 'error':
      return <TriangleAlert size={SIZE} className="text-destructive" />;
    case 'awaiting': {
      // Permission and files share the hand; data-glyph still tells them apart in the DOM.
      const Icon = status.reason === 'question' ? CircleQuestionMark : Hand;
      return <Icon data-glyph={status.reason} size={SIZE} className="text-attention" />;
    }
    case 'running':
      // A retry outranks the browser, as in statusLabel: with both set, the dot in the attention
      // colour is drawn and not the globe.
      if (status.browser && !status.retry) {
        return <Globe size={SIZE} className="animate-breathe text-muted-foreground" />;
      }
      return <Dot className={mergeClasses('animate-breathe', status.retry ? 'bg-attention' : 'bg-muted-foreground')} />;
    case 'ready':
      return <Dot className="bg-news" />;
    case 'idle':
      return <Dot className="border border-muted-foreground opacity-50" />;
  }
}

function Dot({ className }: { className: string }) {
  return <span className={mergeClasses('size-2 rounded-full', className)} />;
}
