import tailwind from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { type BuildOptions, build, type Plugin, type Rolldown } from 'vite';

export const plugins = () => [react(), tailwind(), textImports(), newestFonts()];

/** Packages offer each font in older forms too, which Chromium never takes. */
function newestFonts(): Plugin {
  return {
    name: 'newest-fonts',
    enforce: 'pre',
    transform: {
      filter: { id: /node_modules.*\.css$/ },
      handler: (css) => ({ code: css.replaceAll(/,\s*url\([^)]*\.(?:woff|ttf)\)\s*format\([^)]*\)/g, ''), map: null }),
    },
  };
}

/** Has the window show what it showed before until a page's script has drawn. Vite itself drops this mark. */
export function drawnFirst(): Plugin {
  return {
    name: 'drawn-first',
    transformIndexHtml: {
      order: 'post',
      handler: (html) => html.replace('<script type="module"', '$& blocking="render"'),
    },
  };
}

/**
 * `import text from './x.ts?script'`: x.ts and all it imports as one expression
 * whose value is x.ts's exports, to run in a page: `${text}.name(args)`.
 * `import html from './x.html?page'`: x.html with its scripts and styles inside it.
 * `import code from './x.ts?module'`: x.ts and all it imports as one module for Node, to write into a file.
 */
function textImports(): Plugin {
  return {
    name: 'text-imports',
    enforce: 'pre',
    async load(id) {
      const [, file, kind] = /^(.+)\?(script|page|module)$/.exec(id) ?? [];
      if (!file) return null;
      const { options, asText } = KINDS[kind as keyof typeof KINDS];
      const result = (await build({
        configFile: false,
        logLevel: 'error',
        root: file.slice(0, file.lastIndexOf('/')),
        mode: 'production',
        define: { 'process.env.NODE_ENV': '"production"' },
        plugins: kind === 'page' ? [react(), tailwind()] : [],
        build: {
          write: false,
          modulePreload: false,
          assetsInlineLimit: () => true,
          cssCodeSplit: false,
          ...options(file),
        },
      })) as Rolldown.RolldownOutput | Rolldown.RolldownOutput[];
      const { output } = Array.isArray(result) ? (result[0] as Rolldown.RolldownOutput) : result;
      const textOf = output
        .flatMap((item) => (item.type === 'chunk' ? item.moduleIds : []))
        .filter((used) => !used.startsWith('\0'))
        .map((used) => used.replace(/\?.*/, ''));
      for (const used of textOf) this.addWatchFile(used);
      return {
        code: `export default ${JSON.stringify(asText(output))}`,
        moduleType: 'js',
        map: null,
        meta: { textOf },
      };
    },
  };
}

type Output = Rolldown.RolldownOutput['output'];

interface TextKind {
  options(file: string): BuildOptions;
  asText(output: Output): string;
}

const KINDS = {
  script: {
    options: (file) => ({ lib: { entry: file, formats: ['iife'], name: '$' } }),
    asText: ([{ code }]) => `(()=>{${code.trim()}\nreturn $})()`,
  },
  page: {
    options: (file) => ({ rolldownOptions: { input: file, output: { codeSplitting: false } } }),
    asText: asOnePage,
  },
  module: {
    options: (file) => ({
      lib: { entry: file, formats: ['es'], fileName: 'module' },
      target: 'node20',
      minify: false,
      // Schemas that nothing uses stay out, and with them their whole library.
      rolldownOptions: { external: /^node:/, treeshake: { manualPureFunctions: ['z'] } },
    }),
    asText: ([{ code }]) => code,
  },
} satisfies Record<string, TextKind>;

function asOnePage(output: Output): string {
  let html = '';
  let css = '';
  let js = '';
  for (const item of output) {
    if (item.type === 'chunk') js += item.code;
    else if (item.fileName.endsWith('.html')) html = String(item.source);
    else if (item.fileName.endsWith('.css')) css += String(item.source);
  }
  return html
    .replace(/<script type="module"[^>]*><\/script>|<link rel="stylesheet"[^>]*>/g, '')
    .replace('</head>', () => `<style>${css}</style></head>`)
    .replace('</body>', () => `<script type="module">${js.replaceAll('</script', '<\\/script')}</script></body>`);
}
