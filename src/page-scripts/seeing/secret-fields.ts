import { looksLikeCard, scrubCards } from '../../shared/card-numbers.ts';
import { namedBy, styleOf } from './seen-element.ts';

export interface SecretRules {
  /**
   * For whoever only shows a page: rather hides too much. Without it a field stays open to the agent whose words speak
   * of postal, product or gift codes.
   */
  readonly cautious?: boolean;
}

const SECRET_AUTOCOMPLETE =
  /\b(?:current-password|new-password|one-time-code|cc-number|cc-csc|cc-exp|cc-exp-month|cc-exp-year)\b/i;

const anyOf = (...words: string[]) => new RegExp(words.join('|'), 'i');

const SECRET_WORDS = anyOf(
  'pass(?:word|code|phrase|wd)|(?<![a-z])pwd?(?![a-z])|парол',
  'otp|one.?time|2fa|mfa|enter.?(?:the.?)?code',
  '(?:verification|security|confirm(?:ation)?|auth(?:entication|enticator)?).?code',
  'код\\s(?:из|подтвержд|безопасн|с обратной)|введите код|проверочн|одноразов',
  'secret|секрет|token|токен|(?:api|private).?key',
  'seed.?phrase|mnemonic|recovery.?(?:code|phrase|key)',
  'cvc|cvv|csc|card.?(?:num|no)|cc.?num|номер карты|\\bpan\\b',
  '\\bpin\\b|pin.?code|пин(?![а-яё])|пин-?код',
);
const CAUTIOUS_WORDS = anyOf(
  'pass|sms|смс|seed|recovery',
  '\\bcard\\b|credit|debit|кредитн|дебетов|карт[аы](?![а-яё])',
);
const HARMLESS_WORDS = anyOf(
  'zip|postal|post.?code|area|country|region|почтов|индекс|страны|регион|подразделен',
  'promo|coupon|discount|gift|invite|referral|voucher|промо|купон|скидк|подар|приглаш|сертификат',
  'товар|артикул|product|item|sku|vin|iata|airport',
);
const CODE_WORD = /(?<![а-яё])код(?![а-яё])|(?<![a-z])code(?![a-z])/i;

/** Nobody types a secret into these. */
const WITHOUT_TYPING = new Set([
  'checkbox',
  'radio',
  'button',
  'submit',
  'reset',
  'image',
  'file',
  'color',
  'range',
  'hidden',
]);

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

// A frame's elements have classes of their own.
const isInput = (element: Element): element is HTMLInputElement => element.localName === 'input';
const isField = (element: Element): element is Field => /^(?:input|textarea|select)$/.test(element.localName);

/** Whether a field holds what proves who the person is, or pays. */
export function isSecretField(element: Element, { cautious = false }: SecretRules = {}): boolean {
  if (!isField(element) && !(element as HTMLElement).isContentEditable) return false;
  if (isInput(element)) {
    if (WITHOUT_TYPING.has(element.type)) return false;
    const passwords = passwordsOf(element.ownerDocument);
    if (element.type === 'password') passwords.add(element);
    if (passwords.has(element)) return true;
  }
  if (SECRET_AUTOCOMPLETE.test(element.getAttribute('autocomplete') ?? '')) return true;
  const masking = styleOf(element).getPropertyValue('-webkit-text-security');
  if (masking && masking !== 'none') return true;
  if (isInput(element) && (isCodeBox(element) || isCardBox(element))) return true;
  if (cautious || isInput(element)) {
    const text = isField(element) ? element.value : element.textContent;
    if (holdsCardOnly(text) || (cautious && isField(element) && scrubCards(text, '') !== text)) return true;
  }

  const words = wordsOf(element, cautious);
  if (SECRET_WORDS.test(words) || (cautious && CAUTIOUS_WORDS.test(words))) return true;
  if (!cautious && HARMLESS_WORDS.test(words)) return false;
  return CODE_WORD.test(words) && (isShortCodeField(element) || /sms|смс/i.test(words));
}

/** A card's number, perhaps with its date behind it. */
function holdsCardOnly(value: string): boolean {
  return looksLikeCard(value) || (/^[\d\s/-]+$/.test(value) && scrubCards(value, '') !== value);
}

function wordsOf(element: Element, cautious: boolean): string {
  const textsOf = (attribute: string) => namedBy(element, attribute).map((named) => named.textContent);
  return [
    ...['name', 'id', 'aria-label', 'placeholder', 'title'].map((name) => element.getAttribute(name)),
    ...textsOf('aria-labelledby'),
    ...(cautious ? textsOf('aria-describedby') : []),
    ...Array.from((isField(element) && element.labels) || [], (label) => label.textContent),
  ].join(' ');
}

function isShortCodeField(element: Element): boolean {
  if (!isInput(element)) return false;
  const { maxLength, inputMode, type } = element;
  return (maxLength >= 1 && maxLength <= 8) || inputMode.includes('numeric') || type === 'tel' || type === 'number';
}

/** One of the boxes that take a digit of a code each. */
function isCodeBox(input: HTMLInputElement): boolean {
  if (input.maxLength !== 1) return false;
  return (
    /numeric|tel/.test(input.inputMode || input.type) ||
    nearestThree(input).some((box) => box.querySelectorAll('input[maxlength="1"]').length >= 4)
  );
}

/** One of the boxes that take a part of a card's number each. */
function isCardBox(input: HTMLInputElement): boolean {
  const isPart = ({ maxLength }: HTMLInputElement) => maxLength >= 2 && maxLength <= 6;
  return (
    isPart(input) &&
    nearestThree(input).some((box) => {
      const parts = Array.from(box.querySelectorAll<HTMLInputElement>('input[maxlength]')).filter(isPart);
      return parts.length >= 3 && looksLikeCard(parts.map(({ value }) => value).join(''));
    })
  );
}

function nearestThree(element: Element): Element[] {
  const boxes: Element[] = [];
  for (let box = element.parentElement; box && boxes.length < 3; box = box.parentElement) boxes.push(box);
  return boxes;
}

/** Whether an element surrounds the one field of a code whose digits the page draws in boxes of its own. */
export function holdsCode(element: Element): boolean {
  const inputs = element.getElementsByTagName('input');
  const input = inputs.item(0);
  if (!input || inputs.length > 1) return false;
  if (input.parentElement !== element && input.parentElement?.parentElement !== element) return false;
  return (
    /one-time-code/i.test(input.getAttribute('autocomplete') ?? '') ||
    (input.value !== '' && isShortCodeField(input) && isSecretField(input, { cautious: true }))
  );
}

/** All such elements. */
export function codesIn(root: ParentNode): Set<Element> {
  const around = Array.from(root.querySelectorAll('input')).flatMap(({ parentElement: box }) => [
    box,
    box?.parentElement,
  ]);
  return new Set(around.filter((box): box is HTMLElement => !!box && holdsCode(box)));
}

const PASSWORDS = '__orvantaPasswords';

/**
 * Fields that were once passwords: a site's eye button makes plain ones of them. They are kept with their window, since
 * scripts that are run alone must know them too.
 */
function passwordsOf({ defaultView }: Document): WeakSet<Element> {
  const view = (defaultView ?? window) as { [PASSWORDS]?: WeakSet<Element> };
  const passwords = view[PASSWORDS] ?? new WeakSet();
  if (!view[PASSWORDS]) Object.defineProperty(view, PASSWORDS, { value: passwords });
  return passwords;
}

/** Remembers each password that is made visible from now on, also one that nobody has read before. */
export function watchPasswords(document: Document): void {
  const passwords = passwordsOf(document);
  new MutationObserver((changes) => {
    for (const { target, oldValue } of changes)
      if (oldValue?.toLowerCase() === 'password') passwords.add(target as Element);
  }).observe(document, { subtree: true, attributeFilter: ['type'], attributeOldValue: true });
  // No observer of the page sees into its components, but what is typed there can be heard.
  document.addEventListener(
    'input',
    (event) => {
      const [field] = event.composedPath() as HTMLInputElement[];
      if (field?.type === 'password') passwords.add(field);
    },
    true,
  );
}
