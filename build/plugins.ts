import tailwind from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { build, type Plugin, type Rolldown } from 'vite';

export const plugins = () => [react(), tailwind(), textImports()];

/**
 * `import text from './x.ts?script'`: x.ts and all it imports as one expression
 * whose value is x.ts's exports, to run in a page: `${text}.name(args)`.
 * `import html from './x.html?page'`: x.html with its scripts and styles inside it.
 */
function textImports(): Plugin {
  return {
    name: 'text-imports',
    enforce: 'pre',
    async load(id) {
      const [, file, kind] = /^(.+)\?(script|page)$/.exec(id) ?? [];
      if (!file) return null;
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
          ...(kind === 'script'
            ? { lib: { entry: file, formats: ['iife'], name: '$' } }
            : { rolldownOptions: { input: file, output: { codeSplitting: false } } }),
        },
      })) as Rolldown.RolldownOutput | Rolldown.RolldownOutput[];
      const { output } = Array.isArray(result) ? (result[0] as Rolldown.RolldownOutput) : result;
      for (const item of output) {
        if (item.type === 'chunk')
          for (const used of item.moduleIds) if (!used.startsWith('\0')) this.addWatchFile(used.replace(/\?.*/, ''));
      }
      const text = kind === 'script' ? asExpression(output) : asOnePage(output);
      return { code: `export default ${JSON.stringify(text)}`, moduleType: 'js', map: null };
    },
  };
}

function asExpression(output: Rolldown.RolldownOutput['output']): string {
  return `(()=>{${output[0].code.trim()}\nreturn $})()`;
}

function asOnePage(output: Rolldown.RolldownOutput['output']): string {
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
