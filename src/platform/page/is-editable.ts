/** Types of input that nobody writes into. */
const NOT_WRITTEN = /^(?:button|checkbox|color|file|hidden|image|radio|range|reset|submit)$/;

export function isEditable(target: EventTarget | undefined): boolean {
  if (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) {
    return !target.readOnly && !target.disabled && !NOT_WRITTEN.test(target.type);
  }
  // This is inherited, so elements inside an editable one count too. Undefined and targets that
  // are no elements give false.
  return target instanceof HTMLElement && target.isContentEditable;
}
