/**
 * Measures the text drawn on the page against its backgrounds and returns what falls below a
 * contrast ratio of 4.5, as strings like "3.10 Save". For a text node it gathers the background
 * colours of the element and its ancestors, then paints them on one shared single-pixel canvas,
 * which leaves parsing and blending of colours to the browser. The same is done with the letters
 * on top, and the two brightnesses give the ratio.
 */
const LEAST_CONTRAST = 4.5;

/** The texts on the page that stand out too little from what is behind them; what is switched off may. */
export function faintTexts(): string[] {
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const faint = new Set<string>();
  while (texts.nextNode()) {
    const { textContent, parentElement: element } = texts.currentNode;
    // Text inside a style element is a text node too, though nobody sees it.
    if (!element || !textContent?.trim() || element.closest(':disabled, [aria-disabled="true"], style')) continue;
    if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
    const contrast = contrastOf(element);
    if (contrast < LEAST_CONTRAST) faint.add(`${contrast.toFixed(2)} ${textContent}`);
  }
  return [...faint];
}

function contrastOf(element: Element): number {
  const layers: { color: string; opacity: number }[] = [];
  for (let behind: Element | null = element; behind; behind = behind.parentElement) {
    const { backgroundColor, opacity } = getComputedStyle(behind);
    // The layers collected so far lie inside this ancestor, so its opacity dims them too: 0.5
    // within 0.5 ends at 0.25.
    for (const layer of layers) layer.opacity *= Number(opacity);
    // The outermost layer has to come first, because `brightness` paints in list order.
    layers.unshift({ color: backgroundColor, opacity: Number(opacity) });
  }
  // The last layer is the element itself, whose accumulated opacity applies to its letters as
  // well.
  const opacity = layers.at(-1)?.opacity ?? 1;
  const background = brightness(layers);
  const letters = brightness([...layers, { color: getComputedStyle(element).color, opacity }]);
  // Runs from 1 for equal brightness to 21 for black on white: 1.05 / 0.05.
  return (Math.max(letters, background) + 0.05) / (Math.min(letters, background) + 0.05);
}

const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });

/** Of colours laid over each other, from 0 for black to 1 for white, as the eye sees them. */
function brightness(layers: readonly { readonly color: string; readonly opacity: number }[]): number {
  if (!canvas) return Number.NaN;
  for (const { color, opacity } of layers) {
    canvas.globalAlpha = opacity;
    canvas.fillStyle = color;
    canvas.fillRect(0, 0, 1, 1);
  }
  const [red = 0, green = 0, blue = 0] = Array.from(canvas.getImageData(0, 0, 1, 1).data, (value) => {
    const part = value / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
