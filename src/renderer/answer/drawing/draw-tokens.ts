import type { Token } from 'markdown-it';
import type { ReactNode } from 'react';

/** Draws one token with what stands inside it. */
export type DrawToken = (token: Token, children: readonly ReactNode[], key: number) => ReactNode;

/** The parser gives elements as an opening and a closing token with their content between them. */
export function drawTokens(tokens: readonly Token[], draw: DrawToken): readonly ReactNode[] {
  const open: { readonly token: Token; readonly siblings: ReactNode[] }[] = [];
  let nodes: ReactNode[] = [];
  for (const token of tokens) {
    if (token.nesting > 0) {
      open.push({ token, siblings: nodes });
      nodes = [];
      continue;
    }
    const opened = token.nesting < 0 ? open.pop() : undefined;
    const siblings = opened?.siblings ?? nodes;
    siblings.push(draw(opened?.token ?? token, opened ? nodes : [], siblings.length));
    nodes = siblings;
  }
  return nodes;
}
