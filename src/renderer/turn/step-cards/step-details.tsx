/*
 * Draws the content of an opened step from top to bottom: pictures, short facts, code facts,
 * output, and last the technical texts behind a toggle. Empty parts are left out, so the caller
 * can pass any mix of them. Texts that may be long go through one scrolling box, which the output
 * and the titled blocks share. What is enlarged, unfolded or expanded is local state, so it is
 * lost when the step's details unmount.
 */
import Check from 'lucide-react/icons/check';
import Copy from 'lucide-react/icons/copy';
import { type ComponentProps, useId, useState } from 'react';
import { withVisibleTurns } from '../../../shared/hidden-characters.ts';
import { Chevron } from '../../kit/chevron.tsx';
import { useCopied } from '../../kit/copy-button.tsx';
import { copyToClipboard } from '../../kit/copy-to-clipboard.ts';
import { clipLines } from '../steps/step-output.ts';
import { TextAction } from './row-head.tsx';
import type { StepContent } from './step-content.ts';

/** What an open step shows. */
export function StepDetails({ facts, output, raw, technical, images }: StepContent) {
  // One toggle governs both the arguments and the raw output, and it starts closed.
  const [technicalOpen, setTechnicalOpen] = useState(false);
  // Facts are split by their code flag: those without it form the list of labels and values, the
  // others each get a block of their own further down. A fact therefore appears exactly once.
  const lines = facts.filter(({ code }) => !code);
  return (
    <div className="flex flex-col gap-3 text-small">
      {images.map((image, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a step's pictures never change
        <Screenshot key={index} image={image} />
      ))}
      {lines.length > 0 && (
        <dl className="flex flex-col gap-1">
          {lines.map(({ label, value }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two facts may have one label
            <div key={index} className="flex gap-1.5">
              <dt className="shrink-0 text-muted-foreground">{label}:</dt>
              <dd className="min-w-0 wrap-anywhere whitespace-pre-wrap">{value}</dd>
            </div>
          ))}
        </dl>
      )}
      {facts.map(({ label, value, code }) => code && <PreformattedBlock key={label} title={label} text={value} />)}
      {output !== '' && <StepOutput output={output} />}
      {(technical !== '' || raw !== '') && (
        <div className="flex flex-col gap-2">
          <TextAction expanded={technicalOpen} onClick={() => setTechnicalOpen(!technicalOpen)}>
            Технические подробности
            <Chevron open={technicalOpen} upright />
          </TextAction>
          {technicalOpen && technical !== '' && <PreformattedBlock title="Аргументы" text={technical} />}
          {technicalOpen && raw !== '' && <PreformattedBlock title="Сырой вывод" text={raw} />}
        </div>
      )}
    </div>
  );
}

/**
 * The same picture serves both sizes: small it is capped in height, large it takes the full width
 * of the button. Each screenshot keeps its own state, so enlarging one leaves the others as they
 * are.
 */
function Screenshot({ image }: { image: string }) {
  const [large, setLarge] = useState(false);
  return (
    <button
      type="button"
      aria-label={large ? 'Уменьшить снимок экрана' : 'Снимок экрана во весь размер'}
      aria-pressed={large}
      onClick={() => setLarge(!large)}
      className={`w-fit overflow-hidden rounded-control border border-border ${large ? 'cursor-zoom-out' : 'cursor-zoom-in'}`}
    >
      <img src={image} alt="Снимок экрана" className={large ? 'w-full' : 'max-h-32'} />
    </button>
  );
}

/**
 * The wrapping classes target the direct child because browsers give a pre element its own
 * white-space rule, which would win over an inherited one. Without them long lines would not wrap.
 */
const PREFORMATTED = 'overflow-y-auto rounded-control bg-muted/70 px-3 py-2 *:wrap-anywhere *:whitespace-pre-wrap';

/** No landmark: an answer has many. */
function ScrolledText({ children, className, ...name }: ComponentProps<'div'> & { readonly children: string }) {
  // The remaining props carry the accessible name, either aria-label or aria-labelledby, onto the
  // group. They are spread last, so a role or tabIndex passed in would replace the one set here.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't scroll in every engine
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <div role="group" tabIndex={0} className={`${PREFORMATTED} ${className}`} {...name}>
      <pre>{withVisibleTurns(children)}</pre>
    </div>
  );
}

/**
 * Shows the clipped text first and offers the expanding button only when something was really cut
 * off.
 */
function StepOutput({ output }: { output: string }) {
  const [whole, setWhole] = useState(false);
  // Copies the full output even while the clipped text is on display.
  const { copied, press } = useCopied(() => copyToClipboard(output));
  const { text, clipped } = clipLines(output);
  return (
    <div className="flex flex-col gap-1">
      <ScrolledText aria-label="Вывод шага" className="max-h-96">
        {whole ? output : text}
      </ScrolledText>
      <div className="flex gap-4">
        {clipped && (
          <TextAction expanded={whole} onClick={() => setWhole(!whole)}>
            {whole ? 'Свернуть' : 'Показать полностью'}
          </TextAction>
        )}
        <TextAction onClick={press}>
          {copied ? <Check aria-hidden="true" size={14} /> : <Copy aria-hidden="true" size={14} />}
          {copied ? 'Скопировано' : 'Копировать'}
        </TextAction>
      </div>
    </div>
  );
}

/**
 * The generated id ties the heading to the scrolling group as its name, and stays distinct when
 * several blocks with the same title are on the page.
 */
function PreformattedBlock({ title, text }: { title: string; text: string }) {
  const id = useId();
  return (
    <div>
      <h4 id={id} className="mb-1 text-caption text-muted-foreground">
        {title}
      </h4>
      <ScrolledText aria-labelledby={id} className="max-h-72 text-caption">
        {text}
      </ScrolledText>
    </div>
  );
}
