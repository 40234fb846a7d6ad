/*
 * Writes a look's font and its light and dark colours onto one element as custom properties, which
 * everything beneath it inherits.
 */
import type { Colours, Look } from '../drawing/look.ts';

const PROPERTIES: Record<keyof Colours, string> = {
  surface: '--surface',
  text: '--text',
  quietText: '--quiet-text',
  line: '--line',
  highlight: '--highlight',
  accent: '--accent',
  textOnAccent: '--text-on-accent',
};

/** Gives the style sheets below `element` the colours and the font they are written with. */
export function paint(element: HTMLElement, look: Look) {
  element.style.setProperty('color-scheme', 'light dark');
  element.style.setProperty('--font', look.font);
  element.style.setProperty('--shadow', 'light-dark(rgb(0 0 0 / 16%), rgb(0 0 0 / 55%))');
  for (const [name, property] of Object.entries(PROPERTIES) as [keyof Colours, string][]) {
    // light-dark() picks by the color-scheme set above, so a change between light and dark needs
    // no second call.
    element.style.setProperty(property, `light-dark(${look.light[name]}, ${look.dark[name]})`);
  }
}
