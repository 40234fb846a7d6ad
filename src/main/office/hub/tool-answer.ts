import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';

export type RefusalCode =
  | 'editor_not_connected'
  | 'unknown_tool'
  | 'not_supported'
  | 'document_not_found'
  | 'editor_busy'
  | 'editor_failed'
  | 'invalid_arguments'
  | 'editor_modal'
  | 'stale_read'
  | 'forbidden_by_product'
  | 'blender_not_connected'
  | 'blender_busy'
  | 'blender_several_windows'
  | 'blender_port_taken'
  | 'blender_failed'
  | 'blender_timeout'
  | 'blender_reply_too_large'
  | 'blender_no_window'
  | 'blender_off'
  | 'blender_script_not_approved'
  | 'blender_script_hidden_characters';

export function textAnswer(text: string, isError = false): CallToolResult {
  return { content: [{ type: 'text', text }], ...(isError && { isError }) };
}

export function jsonAnswer(value: unknown, isError = false): CallToolResult {
  return textAnswer(JSON.stringify(value), isError);
}

export function refusalAnswer(code: RefusalCode, message: string): CallToolResult {
  return textAnswer(`${code}: ${message}`, true);
}

/** What one reading gives the model, in characters. */
export const DEFAULT_READ_CHARS = 20_000;
export const MAX_READ_CHARS = 60_000;

/** What is kept of a reading, and what it goes on with. The first item always fits: otherwise nobody could read on. */
export function withinBudget<Item>(items: readonly Item[], budget: number) {
  let left = budget;
  const end = items.findIndex((item, index) => {
    left -= JSON.stringify(item).length;
    return left < 0 && index > 0;
  });
  return end === -1 ? { kept: items, cutAt: null } : { kept: items.slice(0, end), cutAt: items[end] ?? null };
}
