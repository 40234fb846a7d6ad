/** Puts the person back where they write. False while nothing can be written. */
export function focusComposer(): boolean {
  const field = document.querySelector<HTMLTextAreaElement>('[data-composer-input]:enabled');
  field?.focus();
  return field !== null;
}
