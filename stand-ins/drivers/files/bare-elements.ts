/** Of these namespaces, elements are known by their bare names. */
const BARE = /\/(?:spreadsheetml\/(?:2006\/)?main|package\/2006\/(?:relationships|content-types))$/;
const ROOT = /^(?:[^<]|<[?!])*<([\w.-]+):[^<>]*>/;

/** Some programs write <x:row> for <row>. It stays in the same namespace, which has no prefix then. */
export function withBareElements(markup: string): string {
  const [root = '', prefix] = ROOT.exec(markup.slice(0, 4000)) ?? [];
  if (!prefix) return markup;
  const [declared = '', , namespace = ''] = new RegExp(`\\sxmlns:${prefix}=(["'])(.*?)\\1`).exec(root) ?? [];
  if (!BARE.test(namespace) || /\sxmlns=/.test(root)) return markup;
  return markup
    .replace(declared, `${declared} xmlns="${namespace}"`)
    .replaceAll(`<${prefix}:`, '<')
    .replaceAll(`</${prefix}:`, '</');
}
