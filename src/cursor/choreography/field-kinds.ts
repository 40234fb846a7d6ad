export type ValueField = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

// A field in a frame belongs to the classes of that frame: only its name tells.
export const isSelect = (element: Element): element is HTMLSelectElement => element.localName === 'select';

export const isTextField = (element: Element): element is HTMLInputElement | HTMLTextAreaElement =>
  element.localName === 'input' || element.localName === 'textarea';

export const hasValue = (element: Element): element is ValueField => isTextField(element) || isSelect(element);

export const isTickable = (element: Element): element is HTMLInputElement =>
  element.localName === 'input' && /^(?:checkbox|radio)$/.test((element as HTMLInputElement).type);

export const isSlider = (element: Element): element is HTMLInputElement =>
  element.localName === 'input' && (element as HTMLInputElement).type === 'range';

/** Over a list that a site draws itself lies a clear field: it takes the presses, and what was chosen is seen beside it. */
export function isClearField(element: Element): boolean {
  if (element.localName !== 'input' || element.getAttribute('role') !== 'combobox') return false;
  if (element.checkVisibility({ opacityProperty: true })) return false;
  const { width, height } = element.getBoundingClientRect();
  const isDrawnAround = element.parentElement?.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  return width > 4 && height > 4 && isDrawnAround === true;
}

/** Filled as a whole: each browser draws its own parts in them. */
export const isDateField = (element: Element) =>
  element.localName === 'input' && /^(?:date|time|datetime-local|month|week)$/.test((element as HTMLInputElement).type);

/** What takes the text of a rich editor: the element itself, or the page within a frame. */
export function editableOf(element: Element): HTMLElement | null {
  if (element.localName === 'iframe') return (element as HTMLIFrameElement).contentDocument?.body ?? null;
  return (element as HTMLElement).isContentEditable ? (element as HTMLElement) : null;
}

export function tell(element: Element, ...events: readonly string[]): void {
  for (const event of events) element.dispatchEvent(new Event(event, { bubbles: true }));
}

/** Where the keys go, also within components and frames. */
export function focusedElement(): Element | null {
  let focused = document.activeElement;
  for (;;) {
    const frame = focused?.localName === 'iframe' ? (focused as HTMLIFrameElement).contentDocument : null;
    const inner: Element | null = focused?.shadowRoot?.activeElement ?? frame?.activeElement ?? null;
    if (!inner || inner === frame?.body) return focused;
    focused = inner;
  }
}
