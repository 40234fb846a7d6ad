import { useLayoutEffect, useState } from 'react';

const LABEL_EXIT_MS = 150;

interface Layers {
  readonly current: string;
  readonly leaving: string | null;
  /** Rises with every change. */
  readonly generation: number;
}

/** The label, and for a moment the one that it replaced. */
export function useCrossFade(label: string): Layers {
  const [layers, setLayers] = useState<Layers>({ current: label, leaving: null, generation: 0 });
  const { current, generation } = layers;
  if (label !== current) setLayers({ current: label, leaving: current, generation: generation + 1 });

  // Its time runs from the frame that shows it, however busy the page is.
  useLayoutEffect(() => {
    if (generation === 0) return;
    const timer = setTimeout(() => setLayers((now) => ({ ...now, leaving: null })), LABEL_EXIT_MS);
    return () => clearTimeout(timer);
  }, [generation]);
  return layers;
}
