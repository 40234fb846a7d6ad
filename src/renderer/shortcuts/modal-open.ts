/** One that is fading away holds nothing back any more. */
const MODAL_LAYERS = `:is(
  [aria-modal="true"], [data-slot="dialog-content"], [data-slot="alert-dialog-content"], [role="menu"]
):not([data-state="closed"])`;

/** Whether a layer is open that holds back what lies under it; those with an excepted attribute don't count. */
export function modalOpen(except: readonly string[] = []): boolean {
  const others = except.map((mark) => `:not([${mark}])`).join('');
  return document.querySelector(MODAL_LAYERS + others) !== null;
}
