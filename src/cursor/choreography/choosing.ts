/*
 * Builds the page-side events of two steps: picking an option of a native list and moving a
 * slider. Each function closes over one step's run and returns handlers keyed by phase. A wrong
 * kind of element or an impossible value throws before the field is changed, while a target
 * without an element ends the handler quietly. Changes are then announced through `tell`, so that
 * the page's own listeners hear them.
 */
import { bestNamed } from '../../shared/best-named.ts';
import { ease } from '../spirit/easing.ts';
import { isSelect, isSlider, tell } from './field-kinds.ts';
import { sliderLimits } from './places.ts';
import { elementFor, type PhaseEvent, type StepRun } from './step-run.ts';

export function chooseEvents(run: StepRun): { choose: PhaseEvent } {
  const { stage, params } = run;
  return {
    choose: {
      start() {
        const list = elementFor(run);
        if (!list) return;
        if (!isSelect(list)) throw new Error('это не список: выбирать не из чего');
        const asked = String(params.option ?? '').trim();
        const options = [...list.options];
        // An empty request passes as a number too, so an option with an empty value is tried only
        // after the names.
        const isNumber = /^\d*$/.test(asked);
        const option =
          // Many sites count their options, beginning with 0: such a number means another one to people.
          (isNumber ? undefined : options.find(({ value }) => value === asked)) ??
          bestNamed(options, ({ text }) => text, asked) ??
          options.find(({ value }) => value === asked);
        if (!option) throw new Error(`в списке нет варианта «${asked}»`);
        stage.fields.touch(list);
        option.selected = true;
        tell(list, 'input', 'change');
      },
    },
  };
}

export function slideEvents(run: StepRun): { slide: PhaseEvent } {
  const { stage, target, params } = run;
  let from = 0;
  // Stays null until `start` has accepted a value, which keeps `frame` and `end` from touching the
  // slider otherwise.
  let to: number | null = null;
  const slider = () => target.element() as HTMLInputElement | null;
  return {
    slide: {
      start() {
        const input = elementFor(run);
        if (!input) return;
        if (!isSlider(input)) throw new Error('это не ползунок: двигать нечего');
        const limits = sliderLimits(input);
        const asked = String(params.value ?? '');
        // "max" takes the slider's own limit; "50" is no key of the limits and goes through
        // `numberIn`.
        const value = limits[asked as 'min' | 'max'] ?? numberIn(asked);
        if (value === null) throw new Error(`ползунку нужно число, "min" или "max", а не «${asked}»`);
        const { min, max } = limits;
        if (value < min || value > max) throw new Error(`ползунок идёт от ${min} до ${max}: ${value} на нём нет`);
        stage.fields.touch(input);
        from = Number(input.value);
        to = value;
      },
      frame(part) {
        const input = slider();
        if (!input || to === null) return;
        const before = input.value;
        // The browser puts it on the slider's own steps.
        input.value = String(from + (to - from) * ease(part));
        // Small moves may leave the value on the same slider step, and then there is nothing to
        // tell.
        if (input.value !== before) tell(input, 'input');
      },
      end() {
        const input = slider();
        if (!input || to === null) return;
        // The last frame may have come before the end of the way.
        input.value = String(to);
        tell(input, 'input', 'change');
      },
    },
  };
}

function numberIn(text: string): number | null {
  // Spaces go and a comma is read as the decimal mark: "−1 250,5" becomes -1250.5, while "1.234,5"
  // ends with two points and gives null.
  const written = text.replace(/\s+/g, '').replace(',', '.').replace(/^[−–]/, '-');
  return /^-?\d+(?:\.\d+)?$/.test(written) ? Number(written) : null;
}
