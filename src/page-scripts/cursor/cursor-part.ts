/*
 * Ties the runtime's named commands to one Engine that is built late. The layer exists from the
 * start, but the Engine is made by the first call to `engine()`; commands that merely stop, clear
 * or ask go through `made` and leave a missing engine missing. `hasTurn` and `isOnScreen` are kept
 * outside it, so that what was set early still holds once it is built. Steps enter through `push`
 * and `run`, and what the engine has to tell goes back through `hooks` to `runtime.post`.
 */
import type { CursorHooks } from '../../cursor/choreography/cursor-hooks.ts';
import { Engine } from '../../cursor/choreography/engine.ts';
import { arrive, leave } from '../../cursor/spirit/crossing-gestures.ts';
import type { Pair } from '../../cursor/spirit/spirit.ts';
import type { CursorStep } from '../../shared/cursor-step.ts';
import { cutText } from '../../shared/cut-text.ts';
import { forgetSkipped } from '../acting/act-part.ts';
import { isPersonActing } from '../acting/submission-guard.ts';
import type { StepResult } from '../commands/cursor-commands.ts';
import type { PageRuntime } from '../commands/page-commands.ts';
import { controlName, fieldName } from '../forms/field-surroundings.ts';
import { markedElement, markedElements } from '../forms/marks.ts';
import { definePageGlobal, pageGlobal } from '../runtime/page-globals.ts';
import { createCursorLayer } from './cursor-layer.ts';
import { studyPage } from './scroll-study.ts';
import { settlePage } from './settled-page.ts';

const BUSY_MS = 130_000;
const SETTLE_MS = 1500;
const NAME_CHARS = 40;

/** Puts the agent's cursor over the page when it is first needed, and lets the main process drive it. */
export function cursorPart(runtime: PageRuntime): void {
  const hooks: CursorHooks = {
    spiritAt: (x, y) => runtime.post({ kind: 'spirit-at', x, y }),
    handoff(note) {
      if (note.state === 'ok' || note.state === 'undo') forgetSkipped();
      runtime.post({ kind: 'handoff', ...note });
    },
    // Looked up at each call, because the global may not be there; the answer is then null.
    byRef: (ref) => pageGlobal('OrvantaSee')?.byRef(ref) ?? null,
    byPax: markedElement,
    textEl: (spec) => pageGlobal('OrvantaSee')?.textEl(spec) ?? null,
    nameOf: (control) => controlName(control, NAME_CHARS),
    fieldName: (field) => cutText(fieldName(field), NAME_CHARS),
    everywhere: markedElements,
    // Wrapped in a function because `settleLayer` is declared further down and cannot be read yet
    // while this object is built.
    frame: () => settleLayer(),
    isPerson: isPersonActing,
  };
  let made: Engine | null = null;
  const layer = createCursorLayer();
  let hasTurn = false;
  let isOnScreen = true;
  // Does nothing before there is an engine, which is why `engine()` calls it again right after
  // building one.
  const setInstant = () => made?.spirit.setInstant(document.hidden || !isOnScreen);
  document.addEventListener('visibilitychange', setInstant);

  const settleLayer = () => {
    if (layer.settle()) made?.spirit.settleIn();
  };

  // The one place that builds the engine. The turn and the instant mode are handed over at once,
  // before any step can reach it.
  const engine = (): Engine => {
    layer.settle();
    if (!made) {
      made = new Engine(hooks, { mount: layer.root });
      made.turn = hasTurn;
      setInstant();
    }
    made.spirit.settleIn();
    return made;
  };
  definePageGlobal('__orvantaSpirit', { hooks, engine });

  const push = (step: CursorStep): Promise<StepResult> =>
    step.primitive === 'study' ? studyPage(engine(), step.params ?? {}) : engine().push(step);

  /** Where one fails, the others still go on: whoever is told of it must find the page at rest. */
  const pushAll = async (steps: readonly CursorStep[]): Promise<StepResult[]> => {
    // All steps are handed over at once, in order, without waiting for one another. `Promise.all`
    // then merely collects: everything has settled by now, so a failure is thrown after the last
    // step has ended.
    const pushed = steps.map(push);
    await Promise.allSettled(pushed);
    return Promise.all(pushed);
  };

  /** Nothing is queued behind a study: it waits for the page between its own steps. */
  const run = async (steps: readonly CursorStep[]): Promise<StepResult[]> => {
    // Splits at the first study and calls itself for the rest: of click, study, scroll, study it
    // pushes the click, studies, then runs scroll and study in the same way.
    const study = steps.findIndex(({ primitive }) => primitive === 'study');
    if (study < 0) return pushAll(steps);
    const { spirit: cursor } = engine();
    // A changed count means that somebody stopped the cursor meanwhile. The results so far are
    // then returned and the remaining steps dropped.
    const { halts } = cursor;
    const results = await pushAll(steps.slice(0, study));
    // Whoever has stopped the agent meanwhile has stopped all of it.
    if (cursor.halts === halts) results.push(await studyPage(engine(), steps[study]?.params ?? {}));
    return cursor.halts === halts ? [...results, ...(await run(steps.slice(study + 1)))] : results;
  };

  runtime.command('push', ({ step }) => push(step));
  runtime.command('run', ({ steps = [], stop }) => {
    // Left out, `stop` counts as true. It has to come before `run`, which would otherwise see its
    // own count of halts change.
    if (stop !== false) engine().stop();
    return run(steps);
  });
  runtime.command('stop', () => {
    hasTurn = false;
    if (made) made.turn = false;
    // Beside the button stands the only way back to what the person had written there themselves.
    if (!made?.isHandedOver) made?.stop();
    return 'stopped';
  });
  runtime.command('cancel', () => {
    if (!made?.isHandedOver) made?.cancel();
    return 'ok';
  });
  runtime.command('spirit.turn', ({ on }) => {
    // True just for the change from off to on; a repeated `on` within a turn must not make the
    // engine forget its fields.
    const begins = on === true && !hasTurn;
    hasTurn = on === true;
    if (made) made.turn = hasTurn;
    // What an earlier turn has filled is the person's by now.
    if (begins && made && !made.isHandedOver) made.fields.forget();
    return 'ok';
  });
  runtime.command('spirit.end', () => {
    hasTurn = false;
    if (!made) return 'ok';
    made.turn = false;
    made.thinkOff();
    void made.push({ primitive: 'hide' });
    return 'ok';
  });
  runtime.command('spirit.visible', ({ on }) => {
    isOnScreen = on !== false;
    setInstant();
    return 'ok';
  });
  runtime.command('spirit.thinking', () => {
    void engine().push({ primitive: 'show' });
    engine().think();
    return 'ok';
  });
  runtime.command('spirit.after', ({ at }) => {
    const { spirit: cursor } = engine();
    // A waiting `hide` is no work: with nothing else under way, a hidden cursor is shown again, at
    // the given point or at its last target.
    const works = [cursor.cur, ...cursor.q].some((step) => step && step.cmd !== 'hide');
    const [x, y] = at ? [at.x, at.y] : cursor.tgt;
    if (cursor.hidden && !works) void engine().push({ primitive: 'show', target: { x, y } });
    engine().think();
    return 'ok';
  });
  runtime.command('busy', ({ on }) => {
    // The mark carries its own end, 130 seconds ahead, so it runs out even if no `on: false`
    // follows.
    Object.assign(engine(), { busyUntil: on ? performance.now() + BUSY_MS : 0, seriesN: 0 });
    return 'ok';
  });
  runtime.command('thinkOff', () => {
    made?.thinkOff();
    return 'ok';
  });
  runtime.command('resolve', ({ result = '' }) => {
    made?.decide(result);
    return 'ok';
  });
  runtime.command('spirit.veil', ({ on }) => {
    layer.veil(on === true);
    return 'ok';
  });
  // Asking builds no engine: without one the state is null and the phases are an empty list.
  runtime.command('state', () => made?.state() ?? null);
  runtime.command('phases', ({ clear }) => made?.phases(clear) ?? []);
  runtime.command('settle', ({ max }) => settlePage(max ?? SETTLE_MS));

  runtime.command('spirit-where', () => pointOf(engine().at()));
  runtime.command('spirit-arrive', async (at) => pointOf(await arrive(engine().spirit, pairOf(at))));
  runtime.command('spirit-leave', async (edge) =>
    engine().at() ? pointOf(await leave(engine().spirit, pairOf(edge))) : null,
  );
}

const pointOf = (pair: Pair | null) => pair && { x: pair[0], y: pair[1] };

function pairOf({ x, y }: { readonly x: unknown; readonly y: unknown }): Pair {
  // `Number.isFinite` converts nothing, so the string "12" is refused just as NaN or a missing
  // coordinate is.
  if (!(Number.isFinite(x) && Number.isFinite(y))) throw new Error('Spirit border needs a point');
  return [Number(x), Number(y)];
}
