export interface KnowledgeRefresher {
  /** Settles once the knowledge is fresh, or can't be had in time. Never fails. */
  ensureFresh(): Promise<void>;
  /** Whether all was read once more, from now on and in time. Never fails. */
  readAnew(): Promise<boolean>;
}

interface RefresherOptions {
  readonly ttlMs: number;
  /** So long is waited for newer knowledge where there is some already. */
  readonly patienceMs: number;
  run(): Promise<unknown>;
}

/** Everybody who asks during a run shares it, and for a while after its end nothing is read. */
export function createKnowledgeRefresher({ ttlMs, patienceMs, run }: RefresherOptions): KnowledgeRefresher {
  let last = Number.NEGATIVE_INFINITY;
  let inflight: Promise<void> | null = null;
  const refresh = async () => {
    await run().catch(() => {});
    last = Date.now();
    inflight = null;
  };
  const late = () => new Promise<boolean>((resolve) => setTimeout(resolve, patienceMs, false));
  return {
    readAnew: () => Promise.race([refresh().then(() => true), late()]),
    async ensureFresh() {
      if (!inflight && Date.now() - last < ttlMs) return;
      inflight ??= refresh();
      if (last === Number.NEGATIVE_INFINITY) return inflight;
      await Promise.race([inflight, late()]);
    },
  };
}
