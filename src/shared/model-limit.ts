/** Reserved for the answer of a model that names no limit, and the most that is reserved for any. */
export const ENGINE_OUTPUT_TOKEN_MAX = 32_000;
/** An answer takes at most this share of the window. */
const OUTPUT_SHARE_OF_WINDOW = 4;

/** How many tokens a model takes in all, and how many of them are kept for its answer. */
export interface ModelLimit {
  readonly context: number;
  readonly output: number;
}

export function engineModelLimit(model: {
  readonly contextWindow?: number;
  readonly maxOutputTokens?: number;
}): ModelLimit | null {
  const { contextWindow, maxOutputTokens = ENGINE_OUTPUT_TOKEN_MAX } = model;
  if (contextWindow === undefined) return null;
  return {
    context: contextWindow,
    output: Math.min(maxOutputTokens, Math.floor(contextWindow / OUTPUT_SHARE_OF_WINDOW)),
  };
}

/** The size at which the engine sums a conversation up. */
export function compactionThreshold({ context, output }: ModelLimit): number {
  return Math.max(0, context - Math.min(output, ENGINE_OUTPUT_TOKEN_MAX));
}
