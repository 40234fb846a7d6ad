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

function diagramConfig(dark: boolean): Parameters<typeof mermaid.initialize>[0] {
  const page = getComputedStyle(document.documentElement);
  const colours = Object.entries(COLOURS).flatMap(([property, names]) =>
    names.map((name) => [name, page.getPropertyValue(property).trim()]),
  );
  return {
    securityLevel: 'strict',
    secure: SECURE_CONFIG_KEYS,
    maxTextSize: 200_000,
    theme: 'base',
    fontFamily: getComputedStyle(document.body).fontFamily,
    themeVariables: { darkMode: dark, ...Object.fromEntries(colours) },
  };
}

let configured: boolean | null = null;
let drawn = 0;

/** Null for a diagram that can't be read. */
export async function drawDiagram(source: string, dark: boolean): Promise<Drawing | null> {
  if (configured !== dark) mermaid.initialize(diagramConfig(dark));
  configured = dark;
  drawn += 1;
  try {
    const { svg, width, height } = await mermaid.render(`diagram-${drawn}`, source);
    return { svg, width, height };
  } catch {
    return null;
  }
}
