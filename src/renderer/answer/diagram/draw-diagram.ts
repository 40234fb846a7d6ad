/*
 * Draws mermaid text as SVG in the colours and font of the page. Mermaid keeps one configuration
 * for the whole module, so `drawDiagram` sets it up at the first drawing and again whenever the
 * theme differs from the last one. The colours are read from the page's custom properties at that
 * moment and handed over as theme variables.
 */
import mermaid from 'mermaid';

export interface Drawing {
  readonly svg: string;
  readonly width: number;
  readonly height: number;
}

/** What a diagram's own directives can't change. */
const SECURE_CONFIG_KEYS = [
  'secure',
  'securityLevel',
  'startOnLoad',
  'maxTextSize',
  'suppressErrorRendering',
  'maxEdges',
  'theme',
  'themeVariables',
  'themeCSS',
  'fontFamily',
];

/**
 * From a property of the page to the mermaid variables that take its colour; `diagramConfig` turns
 * this round into pairs of variable and colour.
 */
const COLOURS = {
  '--background': ['background', 'edgeLabelBackground'],
  '--foreground': [
    'textColor',
    'titleColor',
    'primaryTextColor',
    'secondaryTextColor',
    'tertiaryTextColor',
    'nodeTextColor',
    'noteTextColor',
    'critTextColor',
  ],
  '--muted-foreground': [
    'lineColor',
    'primaryBorderColor',
    'secondaryBorderColor',
    'tertiaryBorderColor',
    'nodeBorder',
    'noteBorderColor',
  ],
  '--card': ['primaryColor', 'mainBkg'],
  '--muted': ['secondaryColor', 'tertiaryColor', 'clusterBkg', 'noteBkgColor'],
  '--border': ['clusterBorder'],
};

/** For slices, branches and rows, which nothing else tells apart. */
const SERIES = [
  '--fill-tools',
  '--fill-skills',
  '--fill-prompt',
  '--fill-connectors',
  '--fill-messages',
  '--fill-instructions',
  '--fill-found',
  '--fill-files',
];
const MOST_IN_SERIES = 12;

function seriesColours(page: CSSStyleDeclaration): Record<string, unknown> {
  const colourOf = (property: string) => page.getPropertyValue(property).trim();
  const text = colourOf('--foreground');
  // Text stands on them.
  const pale = (property: string) => `color-mix(in srgb, ${colourOf(property)} 45%, ${colourOf('--background')})`;
  // There are fewer colours than places, so they repeat: place 8 has the colour of place 0. Slices
  // are numbered from 1, scales and branches from 0.
  const series = Array.from({ length: MOST_IN_SERIES }, (_, place) => {
    const colour = pale(SERIES[place % SERIES.length] ?? '');
    return {
      [`pie${place + 1}`]: colour,
      [`cScale${place}`]: colour,
      [`cScaleLabel${place}`]: text,
      [`git${place}`]: colour,
      [`gitBranchLabel${place}`]: text,
    };
  });
  // Plots get the colours at full strength, unlike the pale ones above that have text on them.
  return {
    ...Object.assign({}, ...series),
    critBkgColor: pale('--destructive'),
    xyChart: { plotColorPalette: SERIES.map(colourOf).join() },
  };
}

function diagramConfig(dark: boolean): Parameters<typeof mermaid.initialize>[0] {
  const page = getComputedStyle(document.documentElement);
  const colours = Object.entries(COLOURS).flatMap(([property, names]) =>
    names.map((name) => [name, page.getPropertyValue(property).trim()]),
  );
  // The length allowed here is above the limit in `diagramRefusal`, which therefore decides first.
  return {
    securityLevel: 'strict',
    secure: SECURE_CONFIG_KEYS,
    maxTextSize: 200_000,
    theme: 'base',
    fontFamily: getComputedStyle(document.body).fontFamily,
    themeVariables: { darkMode: dark, ...Object.fromEntries(colours), ...seriesColours(page) },
  };
}

/**
 * Theme of the current configuration; null until the first drawing, so that one always configures.
 */
let configured: boolean | null = null;
let drawn = 0;

/** Null for a diagram that can't be read. */
export async function drawDiagram(source: string, dark: boolean): Promise<Drawing | null> {
  if (configured !== dark) mermaid.initialize(diagramConfig(dark));
  configured = dark;
  // Each drawing needs an id of its own, as its styles are bound to it and several drawings share
  // a page. Counting before the `await` keeps drawings that overlap apart.
  drawn += 1;
  try {
    const { svg, width, height } = await mermaid.render(`diagram-${drawn}`, source);
    return { svg, width, height };
  } catch {
    // Any failure of mermaid ends here, not only a syntax error.
    return null;
  }
}
