/*
 * Splits a system prompt into connector instructions, skills and remaining rules, and counts the
 * tokens of each. The connector block is cut out first, the skills block from what is left, and
 * whatever neither pattern takes counts as rules.
 */
import type { NamedTokens } from '../../../../shared/context-breakdown.ts';
import { SKILL_ENTRY } from '../skill-search.ts';
import { contextTokens } from './context-tokens.ts';

/**
 * The s flag lets the dot cross line breaks, and the lazy quantifier stops at the first closing
 * tag.
 */
const CONNECTOR_INSTRUCTIONS = /<mcp_instructions>.*?<\/mcp_instructions>/s;
const SKILLS_BLOCK = /Skills provide specialized.*?<\/available_skills>/s;

export interface SystemMeasure {
  readonly rules: number;
  readonly connectorInstructions: number;
  readonly skills: readonly NamedTokens[];
}

export function measureSystem(system: string): SystemMeasure {
  const [connectors, others] = cutOut(system, CONNECTOR_INSTRUCTIONS);
  const [skills, rules] = cutOut(others, SKILLS_BLOCK);
  return {
    rules: contextTokens(rules),
    connectorInstructions: contextTokens(connectors),
    skills: [...skills.matchAll(SKILL_ENTRY)].map(([entry, name = '']) => ({ name, tokens: contextTokens(entry) })),
  };
}

/** The first stretch that fits, and the text without it. */
function cutOut(text: string, stretch: RegExp): [string, string] {
  const found = stretch.exec(text);
  if (!found) return ['', text];
  return [found[0], text.slice(0, found.index) + text.slice(found.index + found[0].length)];
}
