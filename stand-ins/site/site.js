// What the pages of the site share.

/** Writes a line into the page's log. @param {unknown} text */
export function say(text) {
  const log = document.querySelector('output');
  if (!log) return;
  const line = document.createElement('p');
  line.textContent = String(text);
  log.prepend(line);
}

/**
 * What each button does, by its id. What it gives back is said, and what it throws, too.
 * @param {Record<string, (event: Event) => unknown>} actions
 */
export function press(actions) {
  for (const [id, action] of Object.entries(actions)) {
    document.getElementById(id)?.addEventListener('click', (event) => {
      new Promise((resolve) => resolve(action(event)))
        .then((said) => said !== undefined && say(said))
        .catch((error) => say(error instanceof Error ? `${error.name}: ${error.message}` : error));
    });
  }
}
