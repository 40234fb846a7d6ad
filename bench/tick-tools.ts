import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import type { Page } from 'playwright';
import { startOwnServer } from '../e2e/own-server.ts';
import type { Bridge } from '../src/bridge/bridge.ts';
import { type LocalServer, startLocalServer } from '../stand-ins/local-server.ts';
import { type Figure, medianAndSpread } from './figure.ts';

/** The page's own. */
declare const orvanta: Bridge;

const ROUNDS = 5;
const TICKS = 15;
const [MANY, FEW] = [400, 20];

/** What it costs to pick one of many tools for approval, until it is painted, as a ratio to one of a few. */
export async function benchTickedTools(): Promise<Figure[]> {
  const server = await startOwnServer();
  const services = await Promise.all([MANY, FEW].map(serveTools));
  const { page, signIn, quit } = await server.launch();
  await signIn(server.accounts.find(({ role }) => role === 'admin'));
  await page.getByRole('textbox', { name: 'Сообщение' }).waitFor();
  for (const [index, count] of [MANY, FEW].entries()) {
    await page.evaluate(addConnector, { count, url: `${services[index]?.origin}/mcp` });
  }
  await page.keyboard.press('Control+,');
  await page.getByRole('button', { name: 'Коннекторы', exact: true }).click();

  const ratios: number[] = [];
  // The first round only warms the code up.
  for (let round = -1; round < ROUNDS; round += 1) {
    const ratio = (await tickMs(page, MANY)) / (await tickMs(page, FEW));
    if (round >= 0) ratios.push(ratio);
  }
  await quit();
  await Promise.all([server.dispose(), ...services.map((service) => service.close())]);
  return [{ name: `a tick of ${MANY} tools / of ${FEW}`, ...medianAndSpread(ratios) }];
}

/** An outside service with so many tools. */
function serveTools(count: number): Promise<LocalServer> {
  const inputSchema = { type: 'object' as const };
  const tools = Array.from({ length: count }, (_, index) => ({
    name: `tool_${index}`,
    description: `Показывает отчёт ${index} за выбранный период`,
    inputSchema,
  }));
  return startLocalServer({
    port: 0,
    routes: {
      'POST /mcp':
        ({ request, body }) =>
        async (response) => {
          const { server } = new McpServer({ name: 'many', version: '1.0.0' }, { capabilities: { tools: {} } });
          server.setRequestHandler(ListToolsRequestSchema, () => ({ tools }));
          const transport = new StreamableHTTPServerTransport({ enableJsonResponse: true });
          await server.connect(transport);
          await transport.handleRequest(request, response, body);
        },
    },
  });
}

/** Runs in the page. */
async function addConnector({ count, url }: { readonly count: number; readonly url: string }): Promise<void> {
  const body = {
    ...{ name: `Отчёты ${count}`, slug: `reports_${count}`, transport: 'http', config: { url } },
    scope: { kind: 'box' },
  };
  const reply = await orvanta.admin.request({ operation: 'connectorCreate', body });
  if (reply.outcome !== 'response' || reply.status !== 201) throw new Error(`No connector: ${JSON.stringify(reply)}`);
}

/** The median of some ticks in the connector with so many tools. */
async function tickMs(page: Page, count: number): Promise<number> {
  await page.getByRole('button', { name: `Отчёты ${count}` }).click();
  const box = page.getByRole('checkbox', { name: 'tool_3', exact: true });
  const took: number[] = [];
  for (let tick = 0; tick < TICKS; tick += 1) took.push(await box.evaluate(tickUntilPainted));
  await page.getByRole('button', { name: 'Назад к списку коннекторов' }).click();
  return medianAndSpread(took).ratio;
}

/** Runs in the page, at the beginning of a frame. */
function tickUntilPainted(box: Element): Promise<number> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      const started = performance.now();
      (box as HTMLInputElement).click();
      // What this frame holds is painted before the next task.
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve(performance.now() - started);
      port2.postMessage(null);
    });
  });
}
