import type { XmlElement } from '../files/xml-tree.ts';
import type { Presentation } from './presentation.ts';

/** Turns a file's colour into one of CSS. Null where there is none, or no colour but "none". */
export type ColorOf = (holder: XmlElement | null | undefined) => string | null;

const COLORS = ['a:srgbClr', 'a:schemeClr', 'a:sysClr', 'a:prstClr'];
/** What slides call the theme's first colours, unless their master says otherwise. */
const USUAL_MAP: Readonly<Record<string, string>> = { bg1: 'lt1', tx1: 'dk1', bg2: 'lt2', tx2: 'dk2' };

export function colorsOf(presentation: Presentation, master: string | null): ColorOf {
  const map = master === null ? null : presentation.parts.xml(master).child('p:clrMap');
  const scheme = presentation.theme().child('a:themeElements')?.child('a:clrScheme');

  const baseOf = (color: XmlElement): string => {
    const value = color.get('val') ?? '';
    if (color.name === 'a:schemeClr') {
      const [own] = scheme?.child(`a:${map?.get(value) ?? USUAL_MAP[value] ?? value}`)?.elements ?? [];
      return own?.get('lastClr') ?? own?.get('val') ?? '000000';
    }
    return color.get('lastClr') ?? value;
  };

  return (holder) => {
    const color = holder?.elements.find(({ name }) => COLORS.includes(name));
    if (!color) return null;
    const base = baseOf(color);
    return /^[\da-f]{6}$/i.test(base) ? changed(base, color) : base.replace(/\W/g, '');
  };
}

/** The file may ask for a lighter, darker or see-through one. */
function changed(base: string, color: XmlElement): string {
  const share = (name: string) => {
    const value = color.child(`a:${name}`)?.get('val');
    return value ? Number(value) / 100_000 : null;
  };
  const [factor, offset] = [share('lumMod') ?? 1, share('lumOff') ?? 0];
  const [tint, shade] = [share('tint') ?? 1, share('shade') ?? 1];
  const channels = [0, 2, 4].map((at) => {
    const value = Number.parseInt(base.slice(at, at + 2), 16) / 255;
    return Math.round(Math.min(1, 1 - (1 - (value * factor + offset) * shade) * tint) * 255);
  });
  return `rgb(${channels.join(' ')} / ${share('alpha') ?? 1})`;
}

/** The first colour of a fill; null where nothing is filled. */
export function fillOf(properties: XmlElement | null | undefined, colorOf: ColorOf): string | null {
  const gradient = properties?.child('a:gradFill')?.child('a:gsLst')?.elements[0];
  return colorOf(properties?.child('a:solidFill') ?? gradient);
}
