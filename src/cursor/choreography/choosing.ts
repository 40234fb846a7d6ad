import { clamp, ease } from '../spirit/easing.ts';
import { isSelect, tell } from './field-kinds.ts';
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
        const wanted = asked.toLowerCase();
        const options = [...list.options];
        const option =
          options.find((at) => at.text.trim().toLowerCase() === wanted || at.value.toLowerCase() === wanted) ??
          options.find((at) => at.text.toLowerCase().includes(wanted));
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
  let to: number | null = null;
  const slider = () => target.element() as HTMLInputElement | null;
  return {
    slide: {
      start() {
        const input = elementFor(run) as HTMLInputElement | null;
        if (!input) return;
        stage.fields.touch(input);
        const { min, max } = sliderLimits(input);
        from = Number(input.value);
        const named = { min, max }[String(params.value)] ?? clamp(Number(params.value), min, max);
        to = Number.isFinite(named) ? named : null;
      },
      frame(part) {
        const input = slider();
        if (!input || to === null) return;
        const before = input.value;
        // The browser puts it on the slider's own steps.
        input.value = String(from + (to - from) * ease(part));
        if (input.value !== before) tell(input, 'input');
      },
      end() {
        const input = slider();
        if (input) tell(input, 'change');
      },
    },
  };
}
