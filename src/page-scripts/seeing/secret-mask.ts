import { holdsCode, isSecretField } from './secret-fields.ts';
import { styleOf } from './seen-element.ts';

const MASK_PROPERTY = '-webkit-text-security';
const MASK_VALUE = 'disc';

interface MaskedStyle {
  readonly element: HTMLElement;
  readonly value: string;
  readonly priority: string;
}

const stores = globalThis as Record<string, unknown>;

/** Hides every secret of this frame from a picture. `key` names what `unmaskSecrets` puts back. */
export function maskSecrets(key: string): true {
  const masked = new Map(((stores[key] as MaskedStyle[] | undefined) ?? []).map((kept) => [kept.element, kept]));
  for (const element of secretsIn(document)) {
    const { style } = element;
    if (!masked.has(element))
      masked.set(element, {
        element,
        value: style.getPropertyValue(MASK_PROPERTY),
        priority: style.getPropertyPriority(MASK_PROPERTY),
      });
    style.setProperty(MASK_PROPERTY, MASK_VALUE, 'important');
  }
  stores[key] = [...masked.values()];
  return true;
}

/** Whether also what the page has drawn since is hidden. */
export function areSecretsMasked(): boolean {
  return secretsIn(document).every((element) => styleOf(element).getPropertyValue(MASK_PROPERTY) === MASK_VALUE);
}

export function unmaskSecrets(key: string): true {
  for (const { element, value, priority } of (stores[key] as MaskedStyle[] | undefined) ?? [])
    if (value) element.style.setProperty(MASK_PROPERTY, value, priority);
    else element.style.removeProperty(MASK_PROPERTY);
  delete stores[key];
  return true;
}

/** Attributes that a picture heeds beyond the rules for reading: there, hiding too much costs nothing. */
const SECRET_ATTRIBUTES = ['pass', 'pwd', 'otp', 'cvv', 'cvc', 'csc', 'card', 'secret', 'securitycode']
  .flatMap((word) => [`input[name*="${word}" i]`, `input[id*="${word}" i]`])
  .concat('input[autocomplete*="cc-" i]', 'input[maxlength="1"][inputmode="numeric" i]')
  .join();

export function secretsIn(root: Document | ShadowRoot): HTMLElement[] {
  const secrets: HTMLElement[] = [];
  for (const element of root.querySelectorAll<HTMLElement>('*')) {
    if (element.shadowRoot) secrets.push(...secretsIn(element.shadowRoot));
    if (!/^(?:input|textarea|select)$/.test(element.localName) && !element.hasAttribute('contenteditable')) continue;
    if (isSecretField(element, { cautious: true }) || element.matches(SECRET_ATTRIBUTES)) secrets.push(element);
    if (element.localName === 'input') secrets.push(...drawnCode(element as HTMLInputElement));
  }
  return secrets;
}

/** The boxes in which a page draws the digits of a field that itself isn't seen. */
function drawnCode(input: HTMLInputElement): HTMLElement[] {
  const holder = [input.parentElement?.parentElement, input.parentElement].find((box) => box && holdsCode(box));
  if (!holder) return [];
  return Array.from(holder.querySelectorAll<HTMLElement>('*')).filter((box) =>
    Array.from(box.childNodes).some((node) => {
      const text = node.nodeType === Node.TEXT_NODE ? (node.nodeValue ?? '').trim() : '';
      return text !== '' && ([...text].length === 1 || text === input.value);
    }),
  );
}
