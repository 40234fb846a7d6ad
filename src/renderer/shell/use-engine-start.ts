/*
 * Starts the engine on mount, loads its models and reduces the outcome to a ready flag or a
 * problem text. After a failure, bootstrap runs again when the caller asks or when the engine
 * reports ready by itself; a restart of a working engine only lowers the flag until it is back.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { CatalogModel } from '../../shared/catalog-model.ts';
import { bridge } from '../bridge.ts';

const NOT_STARTED = 'Ассистент не запустился. Проверьте, что сервер доступен, и попробуйте ещё раз.';

type Catalogue = 'loading' | 'ready' | 'unreachable';

/** Starts the agent engine for the signed-in account and learns which models it offers. */
export function useEngineStart() {
  const [catalogue, setCatalogue] = useState<Catalogue>('loading');
  const [restarting, setRestarting] = useState(false);
  const modelId = useRef<string | null>(null);

  const bootstrap = useCallback(async () => {
    setCatalogue('loading');
    const models = await startEngine().catch((error: unknown) => {
      console.error(error);
      return null;
    });
    // An empty list still counts as ready, only without a model id; null, from a refusal or a
    // thrown error, means unreachable.
    modelId.current = models?.[0]?.id ?? null;
    setCatalogue(models === null ? 'unreachable' : 'ready');
  }, []);

  useEffect(() => void bootstrap(), [bootstrap]);

  useEffect(
    () =>
      bridge().chat.onEngineStateChanged(({ status }) => {
        setRestarting(status !== 'ready');
        if (status === 'ready' && catalogue === 'unreachable') void bootstrap();
      }),
    [catalogue, bootstrap],
  );

  return {
    ready: catalogue === 'ready' && !restarting,
    problem: catalogue === 'unreachable' ? NOT_STARTED : null,
    bootstrap,
    getModelId: useCallback(() => modelId.current, []),
  };
}

async function startEngine(): Promise<readonly CatalogModel[] | null> {
  const { chat } = bridge();
  const engine = await chat.ensureEngine();
  if (engine.status !== 'ready') return null;
  const models = await chat.models();
  return models.ok ? models.value : null;
}
