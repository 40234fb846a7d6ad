/** Around the window, for as long as its chat is a temporary one. */
export function TemporaryFrame() {
  return (
    <div
      aria-hidden="true"
      data-temporary-frame
      className="pointer-events-none fixed inset-0 z-70 border-2 border-dashed border-temporary"
    />
  );
}
