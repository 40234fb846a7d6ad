const OPEN_MODEL_PICKER = 'orvanta:open-model-picker';

/** Opens the model picker that is on the screen. */
export function requestModelPicker(): void {
  window.dispatchEvent(new Event(OPEN_MODEL_PICKER));
}

/** Gives back what stops listening. */
export function onModelPickerRequest(open: () => void): () => void {
  window.addEventListener(OPEN_MODEL_PICKER, open);
  return () => window.removeEventListener(OPEN_MODEL_PICKER, open);
}
