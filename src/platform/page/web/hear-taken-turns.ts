/**
 * Tells of each turn of the wheel that the site keeps for itself. Runs in the site's own world before its first script: a
 * listener of the platform's own would change how Chromium scrolls the page.
 */
export function hearTakenTurns(tell: () => void): void {
  // Unlike a function in its place, this has the name of the original and shows no source.
  Event.prototype.preventDefault = new Proxy(Event.prototype.preventDefault, {
    apply(original, event: Event, args) {
      Reflect.apply(original, event, args);
      if (event instanceof WheelEvent && event.isTrusted && event.defaultPrevented) tell();
    },
  });
}
