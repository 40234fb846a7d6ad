/*
 * Shows a mermaid block of an answer as a drawing with buttons, as a placeholder while it is being
 * drawn, or as the given children when there is no drawing. `useDrawing` decides between the
 * three. One drawing then feeds two stages: the one within the answer, and the one in a dialog
 * that fills the window. The open state of the dialog lives in the figure, and each stage keeps
 * its own zoom.
 */
import Expand from 'lucide-react/icons/expand';
import { type ReactNode, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { CopyButton } from '../../kit/copy-button.tsx';
import { copyToClipboard } from '../../kit/copy-to-clipboard.ts';
import { Dialog, DialogContent, DialogTitle } from '../../kit/dialog.tsx';
import { DiagramStage } from './diagram-stage.tsx';
import type { Drawing } from './draw-diagram.ts';
import { useDrawing } from './use-drawing.ts';

interface AnswerDiagramProps {
  /**
   * Mermaid text, which is also what the copy button gives, without the white space at its end.
   */
  readonly source: string;
  /** Stands for a diagram that can't be drawn. */
  readonly children: ReactNode;
}

/** A diagram of an answer, drawn from its text. */
export function AnswerDiagram({ source, children }: AnswerDiagramProps) {
  const drawing = useDrawing(source);
  // Stands before the early returns, because hooks must run in the same order at each render.
  const [whole, setWhole] = useState(false);
  // Null means still being drawn, whereas `none` is final for this source, so the two must not be
  // treated alike.
  if (drawing === null) return <DiagramPlaceholder />;
  if (drawing === 'none') return children;
  return (
    <figure className="answer-diagram">
      <DiagramStage
        drawing={drawing}
        bar={(zoomButtons) => (
          <figcaption data-find-skip="">
            {zoomButtons}
            <Button size="icon" title="На весь экран" aria-label="На весь экран" onClick={() => setWhole(true)}>
              <Expand aria-hidden="true" size={16} />
            </Button>
            <CopyButton label="Копировать" copy={() => copyToClipboard(source.trimEnd())} />
          </figcaption>
        )}
      />
      <WholeDiagram drawing={drawing} open={whole} onOpenChange={setWhole} />
    </figure>
  );
}

/** Of the height that most diagrams have. */
export function DiagramPlaceholder() {
  return (
    <div data-find-skip="" className="answer-diagram-placeholder">
      Рисую схему…
    </div>
  );
}

interface WholeDiagramProps {
  readonly drawing: Drawing;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

/**
 * `open` and `onOpenChange` pass through to the dialog as they are. The title stands in the
 * stage's bar and gives the dialog its name; the bar leaves out the copy and expand buttons.
 */
function WholeDiagram({ drawing, ...shown }: WholeDiagramProps) {
  return (
    <Dialog {...shown}>
      <DialogContent
        aria-describedby={undefined}
        className="h-[calc(100%-2rem)] max-w-none gap-2 overflow-hidden bg-background p-3.5"
      >
        <DiagramStage
          drawing={drawing}
          whole
          bar={(zoomButtons) => (
            <div className="flex h-8 items-center pr-10 pl-2">
              <DialogTitle className="mr-auto">Схема</DialogTitle>
              {zoomButtons}
            </div>
          )}
        />
      </DialogContent>
    </Dialog>
  );
}
