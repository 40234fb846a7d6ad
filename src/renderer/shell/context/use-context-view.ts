import { useMemo } from 'react';
import type { ContextBreakdown } from '../../../shared/context-breakdown.ts';
import { bridge } from '../../page-bridge.ts';
import { useThread } from '../../thread-runtime/use-thread.ts';
import { lastAnswerTokens } from '../../turn/messages/context-fill.ts';
import { type ContextView, contextView, type WindowModel } from './context-view.ts';
import { useContextReport } from './use-context-report.ts';

/** How full the model's window is in the chat that is shown; null without a model, or when nobody knows its window. */
export function useContextView(model: WindowModel | null, threadId: string | null): ContextView | null {
  const breakdown = useContextBreakdown(threadId);
  const used = useThread(({ messages }) => lastAnswerTokens(messages));
  return useMemo(() => model && contextView(model, used, breakdown), [model, used, breakdown]);
}

const readBreakdown = (threadId: string) => bridge().chat.contextBreakdown(threadId);

function useContextBreakdown(threadId: string | null): ContextBreakdown | null {
  return useContextReport(threadId, readBreakdown);
}
