import { asJsonObject } from '../../contract/json-object.ts';
import type { ToolContext } from '../engine-interface.ts';

/** Notes with a running call how far it has come. */
export async function showProgress(progress: unknown, context: Pick<ToolContext, 'metadata'>): Promise<void> {
  try {
    await context.metadata({ metadata: asJsonObject(progress) });
  } catch {
    // Only what the person sees meanwhile.
  }
}
