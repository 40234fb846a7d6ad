type Color = readonly [number, number, number];

const channel = (value: number) => Math.max(0, Math.min(255, Math.round(value)));

export const hexColor = (color: Color) =>
  `#${color.map((value) => channel(value).toString(16).padStart(2, '0')).join('')}`;

export const seeThrough = (color: Color, alpha: number) => `rgba(${color.map(Math.round).join(', ')}, ${alpha})`;

const deepShade = ([red, green, blue]: Color): Color => [red * 0.84, green * 0.71, blue * 0.65];

/** For the marks that the cursor leaves on what it has touched. */
export function pageCss(color: Color): string {
  const plain = hexColor(color);
  const deep = deepShade(color);
  return `
    ::highlight(spirit) { background-color: ${seeThrough(color, 0.32)}; }
    [data-spirit="focus"] {
      border-color: ${hexColor(deep)} !important;
      box-shadow: 0 0 0 3px ${seeThrough(deep, 0.15)} !important;
      outline: none !important;
    }
    [data-spirit="filled"] {
      border-color: ${plain} !important;
      box-shadow: 0 0 0 1px ${plain}, 0 0 14px ${seeThrough(color, 0.55)} !important;
      outline: none !important;
    }
    [data-spirit="await"] {
      box-shadow: 0 0 0 2px #fff, 0 0 0 4px ${plain}, 0 0 16px ${seeThrough(color, 0.6)} !important;
    }
    [data-spirit="skipped"] {
      outline: 2px dashed #e0a040 !important;
      outline-offset: 3px !important;
    }`;
}

/** For the plaque beside a button that waits for the person. Its pointer stands on the side of the button. */
export function layerCss(color: Color): string {
  const plain = hexColor(color);
  return `
    .spirit-confirm {
      position: absolute;
      display: flex;
      width: max-content;
      background: #2b2724;
      color: #fff;
      border: 1.5px solid ${plain};
      border-radius: 10px;
      font: 13px/1.35 system-ui, sans-serif;
      box-shadow: 0 0 14px ${seeThrough(color, 0.4)};
      pointer-events: auto;
    }
    .spirit-confirm .msg { padding: 10px 14px; max-width: 260px; text-wrap: pretty; }
    .spirit-confirm button {
      font: inherit;
      color: inherit;
      background: none;
      border: 0;
      border-left: 1.5px solid ${plain};
      cursor: pointer;
      padding: 10px 14px;
      white-space: nowrap;
    }
    .spirit-confirm::after {
      content: "";
      position: absolute;
      border: 8px solid transparent;
      top: 50%;
      right: 100%;
      margin-top: -8px;
      border-right-color: ${plain};
    }
    .spirit-confirm[data-side="left"]::after {
      right: auto;
      left: 100%;
      border-right-color: transparent;
      border-left-color: ${plain};
    }
    .spirit-confirm:is([data-side="top"], [data-side="bottom"])::after {
      right: auto;
      left: var(--ax, 24px);
      margin: 0 0 0 -8px;
      border-right-color: transparent;
    }
    .spirit-confirm[data-side="apart"]::after { content: none; }
    .spirit-confirm[data-side="top"]::after { top: 100%; border-top-color: ${plain}; }
    .spirit-confirm[data-side="bottom"]::after { top: auto; bottom: 100%; border-bottom-color: ${plain}; }`;
}

/** A sheet made here holds under every content policy, where a style element is refused. */
export function styleSheet(css: string): CSSStyleSheet {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(css);
  return sheet;
}

/** Also again after a page has set its own list. */
export function adoptSheet(root: Document | ShadowRoot, sheet: CSSStyleSheet): void {
  if (!root.adoptedStyleSheets.includes(sheet)) root.adoptedStyleSheets = [...root.adoptedStyleSheets, sheet];
}

const sheetsOfFrames = new WeakMap<Document, CSSStyleSheet>();

/** Shows the marks also in frames and components: the styles of the page don't reach there. */
export function showMarks(marked: Iterable<Element>, ofPage: CSSStyleSheet, css: string): void {
  for (const element of marked) {
    const { ownerDocument: page } = element;
    const view = page.defaultView as (Window & typeof globalThis) | null;
    if (!view) continue;
    let sheet = page === document ? ofPage : sheetsOfFrames.get(page);
    if (!sheet) {
      // No document takes the sheet of another one.
      sheet = new view.CSSStyleSheet();
      sheet.replaceSync(css);
      sheetsOfFrames.set(page, sheet);
    }
    adoptSheet(element.getRootNode() as Document | ShadowRoot, sheet);
  }
}
