/** Where the engine asks for its module. The worker answers from memory: no such address exists. */
export const ENGINE_WASM_ADDRESS = 'https://orvanta.invalid/engine.wasm';

/** Runs in the worker before the engine's own code, and leaves that no way to load anything. */
export const WORKER_SHIM = `{
  let wasm;
  const refuse = (what) => { throw new Error('The offline dashboard engine may not load ' + what); };
  addEventListener('message', (event) => {
    if (!event.data?.orvantaWasm) return;
    wasm = event.data.orvantaWasm;
    event.stopImmediatePropagation();
  });
  self.fetch = async (asked) => {
    const address = String(asked?.url ?? asked);
    if (wasm && address === ${JSON.stringify(ENGINE_WASM_ADDRESS)}) {
      return new Response(wasm, { headers: { 'content-type': 'application/wasm' } });
    }
    throw new TypeError('The offline dashboard engine may not fetch ' + address);
  };
  self.XMLHttpRequest = function () { refuse('over XMLHttpRequest'); };
  self.importScripts = () => refuse('scripts');
  self.WebSocket = function () { refuse('over WebSocket'); };
}
`;
