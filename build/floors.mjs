import { dirname, relative, resolve, sep } from 'node:path';

/**
 * The rooms of both processes, from the top floor down. Each may import those that come after it, and none before it.
 * @type {Record<string, string>}
 */
const FLOORS = {
  'src/renderer': `
    testing main.tsx
    shell sidebar settings spirit
    permissions live turn
    print presets dashboards composer skills connectors library tasks
    browser cover shortcuts answer pictures thread-runtime organisation
    kit wording engine errors state page-bridge.ts read-without-eval.ts`,
  'src/main': `
    main.ts start.ts
    channels app.ts menu window prepare.ts lifetime updates development
    account
    reporting dashboards chat bug-reports telemetry office files engine browser-tools tools browser
    server
    migrations settings log data-folder time loopback`,
};

/**
 * @typedef {{ value?: unknown, parent: { type: string } }} Node
 * @param {{ cwd: string, filename: string, report: (problem: { node: Node, message: string }) => void }} file
 */
function checkImports({ cwd, filename, report }) {
  /** @param {string} path */
  const placeOf = (path) => {
    const [source, process, room = ''] = relative(cwd, path).split(sep);
    return { house: `${source}/${process}`, room };
  };
  const { house, room } = placeOf(filename);
  const rooms = (FLOORS[house] ?? '').split(/\s+/);
  const above = rooms.slice(0, Math.max(rooms.indexOf(room), 0));
  return {
    /** @param {Node} node */
    Program(node) {
      if (rooms.includes(room)) return;
      report({
        node,
        message: `${house}/${room} is new here: give it its place among the floors in build/floors.mjs.`,
      });
    },
    /** @param {Node} node */
    Literal(node) {
      if (!/Import|Export/.test(node.parent.type) || !String(node.value).startsWith('.')) return;
      const target = placeOf(resolve(dirname(filename), String(node.value)));
      if (target.house !== house || !above.includes(target.room)) return;
      const rule = `Imports in ${house} go down only, and ${target.room} stands above ${room}.`;
      report({ node, message: `${rule} Have what you need of it handed in, or move that to a lower floor.` });
    },
  };
}

export default { meta: { name: 'floors' }, rules: { 'imports-go-down': { create: checkImports } } };
