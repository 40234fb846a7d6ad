/*
 * Checks the arguments of an acting tool and turns them into an Act, or into a text that tells the
 * model why not. readAct picks the checker from ACTS by the tool's name. Checking touches no page:
 * work starts only when the caller hands an ActedPage to perform. Clicks, keys and flows then go
 * through runFlow, forms through fillForm, and a step back through goBack.
 */
import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import { type ActingTool, BROWSER_FILL, BROWSER_FLOW, BROWSER_GO, BROWSER_KEY } from '../../../contract/tool-names.ts';
import type { BrowserOutcome } from '../../../shared/browser-outcome.ts';
import { newPage } from '../reading/overview.ts';
import { type ActedPage, arriveOnPage } from './acted-page.ts';
import { fillForm } from './fill-form.ts';
import { isKey, noKey, readSteps } from './flow-steps.ts';
import { runFlow } from './run-flow.ts';

const MAX_TARGET_TEXT = 20_000;
const MAX_KEY_LENGTH = 32;
const MAX_VALUES = 60;
const MAX_SECONDS = 300;
const BACK_NOWHERE = '∅ назад некуда — история вкладки пуста';
const ENTER_SENDS_NOTHING = 'формы Enter не отправляет: передай кнопку человеку';

/** What a call asks for, checked. */
interface Act {
  /** To which it goes on the way. */
  readonly addresses: readonly string[];
  perform(page: ActedPage): Promise<BrowserOutcome>;
}

type ReadAct = (args: JsonObject) => Act | string;

/** These type whatever their arguments are. */
export const TYPING_TOOLS: ReadonlySet<string> = new Set([BROWSER_FILL, BROWSER_KEY]);

/** By tool. The text is for the model, which has asked for something that can't be done. */
const ACTS: Readonly<Record<string, ReadAct> & Record<ActingTool, ReadAct>> = {
  [BROWSER_GO](args) {
    const { back, ref, target, text, exact, look } = args;
    // Going back wins over any target given with it, but only for a real true, not for the text
    // "true".
    if (back === true) return { addresses: [], perform: goBack };
    if (isMissing(ref) && isMissing(target) && isMissing(text)) return '✗ go: нужен ref, text или back';
    if (!isMissing(text) && (typeof text !== 'string' || text.length > MAX_TARGET_TEXT)) {
      return '✗ go: text — видимый текст цели';
    }
    // ref goes before target, and target before text. The text has to match exactly unless exact
    // is false itself.
    const aim = ref ?? target ?? { text, exact: exact !== false };
    const steps = [{ primitive: 'show' }, { primitive: 'click', target: aim }];
    return { addresses: [], perform: (page) => runFlow(page, steps, { look: look === true, mayChangeView: true }) };
  },
  [BROWSER_KEY]({ key, ref, look }) {
    if (typeof key !== 'string' || key === '' || key.length > MAX_KEY_LENGTH) {
      return '✗ key: нужен key, например "Escape", "Delete", "Ctrl+S"';
    }
    if (!isKey(key)) return `✗ key: ${noKey(key)}`;
    // Without a ref the step has no target at all, rather than an undefined one.
    const press = { primitive: 'key', params: { key }, ...(!isMissing(ref) && { target: ref }) };
    const steps = [{ primitive: 'show' }, press];
    // The hint goes with a bare Enter or Return only; "Ctrl+Enter" doesn't match.
    const telling = {
      look: look === true,
      ...(/^(?:enter|return)$/i.test(key) && { whyNothing: ENTER_SENDS_NOTHING }),
    };
    return { addresses: [], perform: (page) => runFlow(page, steps, telling) };
  },
  [BROWSER_FLOW]({ steps: given, quiet, look }) {
    const steps = readSteps(given);
    if (typeof steps === 'string') return steps;
    // The addresses are known before anything is performed. A flow of nav, click, nav gives two of
    // them, in order; where a click leads can't be listed here.
    return {
      addresses: steps.flatMap((step) => ('nav' in step ? step.nav : [])),
      perform: (page) => runFlow(page, steps, { quiet: quiet === true, look: look === true }),
    };
  },
  [BROWSER_FILL](args) {
    const { values, maxSec } = args;
    // Values may be left out only when an earlier filling is continued. A text in their place is
    // refused even then.
    if (!isJsonObject(values) && !(isMissing(values) && args.continue === true)) {
      return '✗ fill: values — поля и значения {fN или подпись: значение}';
    }
    if (isJsonObject(values) && Object.keys(values).length > MAX_VALUES) {
      return `✗ fill: не больше ${MAX_VALUES} полей за вызов`;
    }
    // The upper bound is included: 300 passes, 301 is refused. Null counts as not given.
    if (!isMissing(maxSec) && !(typeof maxSec === 'number' && maxSec > 0 && maxSec <= MAX_SECONDS)) {
      return `✗ fill: maxSec — от 1 до ${MAX_SECONDS} с`;
    }
    return { addresses: [], perform: (page) => fillForm(page, args) };
  },
};

/**
 * Taken from the table, so a new entry in ACTS is listed without further work.
 */
export const ACTING_TOOLS: readonly string[] = Object.keys(ACTS);

/**
 * A checker returns an Act or a text, never undefined, so the last text is reached only when the
 * table has no such tool.
 */
export const readAct = (tool: string, args: JsonObject): Act | string =>
  ACTS[tool]?.(args) ?? `There is no acting tool ${tool}`;

/**
 * Only undefined and null: 0, false and an empty text count as given.
 */
const isMissing = (value: unknown) => value === undefined || value === null;

/**
 * An empty history is an outcome of its own and not an error. Otherwise the arrival is awaited
 * first, since both the permission and the description concern the page that was reached. A page
 * that isn't allowed is left undescribed, yet the outcome is still "went-back".
 */
async function goBack(page: ActedPage): Promise<BrowserOutcome> {
  if (!(await page.move({ move: 'back' }))) {
    page.done.push(BACK_NOWHERE);
    return 'nowhere-back';
  }
  await arriveOnPage(page);
  page.done.push('назад');
  if (await page.isAllowed()) page.done.push(await newPage(page));
  return 'went-back';
}
