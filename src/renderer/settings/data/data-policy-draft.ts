/*
 * Turns the numeric part of the data policy into texts for editing and back into an update. FIELDS
 * ties each text to a policy key, a scale and a minimum, and the functions all work from it.
 * draftOf gives the saved texts, and checkDraft compares a draft with them, so it needs the same
 * view that the draft was made from.
 */
import {
  DATA_POLICY_TRASH_DAYS_MIN,
  type DataPolicyPatch,
  type DataPolicyView,
} from '../../../contract/data-policy.ts';

const SECONDS_IN_MINUTE = 60;
const MB = 1_048_576;

interface PolicyField {
  readonly label: string;
  /**
   * May differ from the field's own name: cpuMinutesPerDay edits cpuSecondsPerDay.
   */
  readonly policyKey: 'orphanDays' | 'trashDays' | 'maxLiveKernels' | 'cpuSecondsPerDay' | 'storageBytes';
  /** How many of the policy's units one of the field's is. */
  readonly scale: number;
  /**
   * In the field's units, before scaling. An empty field isn't held to it.
   */
  readonly minimum: number;
}

const field = (label: string, policyKey: PolicyField['policyKey'], scale = 1, minimum = 0): PolicyField => ({
  ...{ label, policyKey, scale, minimum },
});

/** What is edited as a number, in the order in which it is shown. */
export const FIELDS = {
  orphanDays: field('Файл из чата без ссылок уходит в корзину через, дней', 'orphanDays', 1, 1),
  trashDays: field('Корзина хранит файл, дней', 'trashDays', 1, DATA_POLICY_TRASH_DAYS_MIN),
  maxLiveKernels: field('Расчётов Python одновременно у сотрудника', 'maxLiveKernels'),
  cpuMinutesPerDay: field('Время расчётов в день у сотрудника, минут', 'cpuSecondsPerDay', SECONDS_IN_MINUTE),
  storageMb: field('Место под файлы у сотрудника, МБ', 'storageBytes', MB),
};

type FieldName = keyof typeof FIELDS;
/**
 * Object.keys follows the order of writing for names like these, so moving an entry in FIELDS
 * moves it on the page.
 */
export const FIELD_NAMES = Object.keys(FIELDS) as FieldName[];
export type PolicyDraft = Readonly<Record<FieldName, string>>;

/**
 * Rounds to whole units: 90 seconds at a scale of 60 is 1.5 and shows as '2'. Null shows as an
 * empty text.
 */
const shown = (value: number | null, scale: number) => (value === null ? '' : String(Math.round(value / scale)));

export function draftOf(view: DataPolicyView): PolicyDraft {
  const texts = FIELD_NAMES.map((name) => [name, shown(view[FIELDS[name].policyKey], FIELDS[name].scale)]);
  return Object.fromEntries(texts) as PolicyDraft;
}

/** What holds while a field is empty. */
export function defaultOf({ defaults }: DataPolicyView, name: FieldName): string {
  const { policyKey, scale } = FIELDS[name];
  // Only null gives an empty text; a default of 0 is '0', which is truthy and stays.
  return shown(defaults[policyKey], scale) || 'без ограничения';
}

type DraftCheck =
  | { readonly ok: false; readonly message: string }
  /** `shortened`: what is kept now may go sooner. */
  | { readonly ok: true; readonly update: DataPolicyPatch; readonly shortened: boolean };

/** What is to be sent: only what was changed, since the fields show rounded numbers. */
export function checkDraft(view: DataPolicyView, draft: PolicyDraft): DraftCheck {
  const saved = draftOf(view);
  const update: DataPolicyPatch = {};
  for (const name of FIELD_NAMES) {
    const { label, policyKey, scale, minimum } = FIELDS[name];
    const value = parsed(draft[name]);
    // The first bad field ends the check, so one message is given at a time.
    if (value === 'invalid') {
      return { ok: false, message: 'Нужны целые неотрицательные числа или пустое поле — тогда действует умолчание.' };
    }
    if (value !== null && value < minimum) return { ok: false, message: `${label}: не меньше ${minimum}.` };
    // Compares texts, not numbers. With 90 seconds saved, an untouched '2' would otherwise go out
    // as 120. An emptied field sends null, which brings the default back.
    if (draft[name].trim() !== saved[name]) update[policyKey] = value === null ? null : value * scale;
  }
  // Only storage terms matter here: shortening them can take away files that are kept now.
  const shortened = (['orphanDays', 'trashDays'] as const).some((key) => {
    // Null stands for the default on both sides, so 60 against null is compared as 60 against 30.
    const [before, after] = [view[key], update[key]].map((days) => days ?? view.defaults[key]);
    // The first test is needed because an unchanged key is undefined and was given the default
    // above: an untouched 60 would look like a cut to 30.
    return update[key] !== undefined && Number(after) < Number(before);
  });
  return { ok: true, update, shortened };
}

/**
 * Takes plain digits only, so '-1', '1.5' and '1 000' are invalid, while blank text is null.
 */
function parsed(text: string): number | null | 'invalid' {
  const digits = text.trim();
  if (digits === '') return null;
  return /^\d+$/.test(digits) ? Number(digits) : 'invalid';
}
