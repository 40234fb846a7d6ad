import type { ResolvedSteps } from '../../../page-scripts/commands/reading-commands.ts';
import type { BrowserOutcome } from '../../../shared/browser-outcome.ts';
import type { CursorStep } from '../../../shared/cursor-step.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { throwIfStopped, unlessStopped } from '../../browser/agent/stop-errors.ts';
import { notLoaded, overview } from '../reading/overview.ts';
import { unlessLeft } from '../reading/watch-page.ts';
import { type ActedPage, arriveOnPage, stayOnAllowedSites } from './acted-page.ts';
import { beforeFlow, type FlowTelling, tellOutcome } from './flow-outcome.ts';
import type { FlowStep } from './flow-steps.ts';
import { PageSilent, performSteps } from './perform-steps.ts';

const NAVIGATION_MS = 15_000;
const ANSWER_SLACK_MS = 5000;
const PERSONS_TURN = 'ждёт решения человека; дождаться — watch{until:"человек"}';

/** How far a batch of gestures was resolved, and where the walk ends with it. */
interface Batch extends Pick<ResolvedSteps, 'steps' | 'lines'> {
  readonly why: string | null;
  /** Its last step leaves a button to the person: then only they can go on. */
  readonly handsOver: boolean;
}

/** Does one step after another, as far as the page lets the agent, and tells what has come of it. */
export async function runFlow(
  page: ActedPage,
  steps: readonly FlowStep[],
  telling: FlowTelling,
): Promise<BrowserOutcome> {
  const { done, link, signal } = page;
  const before = await beforeFlow(page, steps);
  for (let at = 0; at < steps.length; ) {
    throwIfStopped(signal);
    if (at > 0) await stayOnAllowedSites(page);
    const { taken, why, handsOver } = await nextSteps(page, steps.slice(at));
    at += taken;
    if (why !== null) {
      link.bridge('cancel', {}).catch(() => {}); // Whatever it still does is of no use.
      done.push(`✗ ${why}`);
      if (telling.quiet !== true && (await page.isAllowed())) done.push('—', await lookAround(page));
      return 'broken-off';
    }
    if (!handsOver) continue;
    if (at < steps.length) done.push(`⏭ остальные шаги (${steps.length - at}) не выполнены — ход у человека`);
    await tellOutcome(page, before, { ...telling, mayChangeView: false, whyNothing: PERSONS_TURN });
    return 'handed-over';
  }
  return (await tellOutcome(page, before, telling)) ? 'moved-on' : 'acted';
}

interface Taken {
  readonly taken: number;
  /** Why the walk can't go on, or null. */
  readonly why: string | null;
  readonly handsOver?: boolean;
}

async function nextSteps(page: ActedPage, steps: readonly FlowStep[]): Promise<Taken> {
  const { failure } = await page.place();
  // The steps were meant for a page that isn't there.
  if (failure !== null) return { taken: 0, why: notLoaded(failure) };
  const [first] = steps;
  if (first && 'nav' in first) return { taken: 1, why: await goTo(page, first.nav) };
  if (first && 'waitFor' in first) return { taken: 1, why: await waitForElement(page, first) };
  const gestures = batchFrom(steps);
  const batch = await resolveBatch(page, gestures);
  const why = (await performBatch(page, batch)) ?? batch.why;
  return { taken: gestures.length, why, handsOver: batch.handsOver };
}

async function lookAround(page: ActedPage): Promise<string> {
  const { title, address, failure } = await page.place();
  const place = `${title} · ${address}`;
  return failure === null ? `${place}\n${await overview(page)}` : place;
}

async function goTo(page: ActedPage, address: string): Promise<string | null> {
  await page.move({ url: address });
  await arriveOnPage(page, NAVIGATION_MS);
  const { address: reached, failure } = await page.place();
  if (failure !== null) return notLoaded(failure);
  page.done.push(`✓ переход ${reached}`);
  return null;
}

/** The press before may lead to another page meanwhile: then it is awaited there. */
async function waitForElement(
  page: ActedPage,
  { waitFor, timeout }: Extract<FlowStep, { readonly timeout: number }>,
): Promise<string | null> {
  const { link, signal, done } = page;
  const until = performance.now() + timeout * 1000;
  for (let leftMs = timeout * 1000; leftMs > 0; leftMs = until - performance.now()) {
    const step = { primitive: 'waitFor', target: waitFor, params: { timeout: leftMs / 1000 } };
    const asked = link.bridge('push', { step }, leftMs + ANSWER_SLACK_MS);
    const answer = await unlessStopped(
      unlessLeft(link, asked).catch(() => 'timeout'),
      signal,
    );
    if (answer === 'found') {
      done.push(`✓ дождался ${waitFor}`);
      return null;
    }
    if (answer !== 'left') break;
    await arriveOnPage(page);
    await stayOnAllowedSites(page);
    const { failure } = await page.place();
    if (failure !== null) return notLoaded(failure);
  }
  return `не дождался ${waitFor} за ${timeout} с`;
}

/** Up to the first press: after it the page may be another one. */
function batchFrom(steps: readonly FlowStep[]): readonly CursorStep[] {
  const gestures: CursorStep[] = [];
  for (const step of steps) {
    if (!('primitive' in step)) break;
    gestures.push(step);
    if (/^(?:click|handoff)$/.test(step.primitive)) break;
  }
  return gestures;
}

/** A press that would send a form is left to the person. */
async function resolveBatch(page: ActedPage, gestures: readonly CursorStep[]): Promise<Batch> {
  const { link } = page;
  const resolved = await resolveSteps(page, gestures);
  const { steps, lines } = resolved;
  const why = resolved.error?.why ?? null;
  const handsOver = why === null && gestures.at(-1)?.primitive === 'handoff';
  const sending = steps.length > 0 ? await link.bridge('sends', { steps }) : null;
  if (!sending) return { steps, lines, why, handsOver };

  const { i, name } = sending;
  const isOwnPress = why === null && i === steps.length - 1;
  const handoff = { primitive: 'handoff', target: steps[i]?.target };
  if (!isOwnPress) {
    // It is the way out of a window that covers the page.
    const passedOn = `передано человеку: «${name}»`;
    return {
      steps: [...steps.slice(0, i), handoff],
      lines: [...lines.slice(0, i), passedOn],
      why: null,
      handsOver: true,
    };
  }
  const again = await resolveSteps(page, [...gestures.slice(0, -1), { ...gestures.at(-1), ...handoff }]);
  if (!again.error) return { ...again, why: null, handsOver: true };
  return {
    steps: steps.slice(0, i),
    lines: lines.slice(0, i),
    why: `клик «${name}»: кнопка отправляет форму — нажать её может только человек; передать её человеку не вышло`,
    handsOver: false,
  };
}

/** What covers a button is in the person's way, too: it is closed as for a press of the agent's own. */
export async function resolveSteps(
  { link, numbersFrom: doc }: ActedPage,
  steps: readonly CursorStep[],
): Promise<ResolvedSteps> {
  const resolved = await link.bridge('targets', { steps, doc });
  const last = steps.at(-1);
  if (resolved.error || last?.primitive !== 'handoff') return resolved;
  const press = { ...last, primitive: 'click' };
  const pressed = await link.bridge('targets', { steps: [...steps.slice(0, -1), press], doc });
  if (pressed.error) return resolved;
  return {
    steps: [...pressed.steps.slice(0, -1), ...resolved.steps.slice(-1)],
    lines: [...pressed.lines.slice(0, -1), ...resolved.lines.slice(-1)],
    error: null,
  };
}

/** Why the walk can't go on, or null. */
async function performBatch(page: ActedPage, { steps, lines }: Batch): Promise<string | null> {
  if (steps.length === 0) return null;
  page.done.push(...toldLines(lines));
  try {
    const performance = await performSteps(page, steps);
    if (performance === 'left') await arriveOnPage(page);
    return performance === 'missed' ? 'цель пропала во время действия — клика не было' : null;
  } catch (error) {
    throwIfStopped(page.signal);
    if (error instanceof PageSilent) throw error;
    return messageOf(error);
  }
}

export const toldLines = (lines: ResolvedSteps['lines']) =>
  lines.flatMap((line) => (line ? (line.startsWith('✕') ? line : `✓ ${line}`) : []));
