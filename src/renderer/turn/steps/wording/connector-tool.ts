/*
 * Words a call of a connector's tool by what it was asked for and which connector was asked. The
 * tool's name is split into a connector and a tool, then several sources for the detail are tried
 * in turn until one has something to say. The chosen verbs and detail make the phrase, and the
 * connector's name closes it. A tool of another kind gets null, which leaves its wording to the
 * caller.
 */
import type { JsonObject } from '../../../../contract/json-object.ts';
import { GATEWAY_PREFIX } from '../../../../contract/tool-names.ts';
import { connectorToolOf } from '../../../../shared/connector-call.ts';
import type { ConnectorView } from '../../../connectors/connector-list.ts';
import { facts, firstArgument, phrased } from './phrases.ts';
import type { DescribedCall, ToolWording, Verbs } from './tool-wording.ts';

/** Longer descriptions explain a tool rather than name it. */
const TOOL_NAME_LIMIT = 48;

interface ArgumentKind {
  /**
   * Exact names, in order of preference; the pattern is tried only after them.
   */
  readonly names: readonly string[];
  /** Of other names that mean the same. */
  readonly pattern: RegExp;
  readonly verbs: Verbs;
  readonly label: string;
}

/**
 * `customQuery` isn't among the names and is found by the pattern, which ignores case.
 */
const SEARCHED: ArgumentKind = {
  names: ['query', 'q', 'search', 'keywords'],
  pattern: /query|search|keyword/i,
  verbs: ['Ищу', 'Искал'],
  label: 'Что искал',
};
const COUNTED: ArgumentKind = {
  names: ['expression', 'expr', 'formula'],
  pattern: /expression|formula/i,
  verbs: ['Считаю', 'Посчитал'],
  label: 'Что посчитал',
};
const REQUESTED: ArgumentKind = {
  names: ['prompt', 'question', 'text', 'input'],
  pattern: /prompt|question/i,
  verbs: ['Запрашиваю', 'Запросил'],
  label: 'Что запросил',
};

/** Null for a tool that isn't a connector's. */
export function describeConnectorTool(toolName: string, { args, context }: DescribedCall): ToolWording | null {
  const name = toolName.startsWith(GATEWAY_PREFIX) ? connectorToolOf(toolName) : null;
  if (!name) return null;
  // A connector that isn't in the list is called by its slug, as `mail` in `Выполняю запрос —
  // mail`.
  const view = context.connectors.find(({ slug }) => slug === name.slug);
  const connector = view?.name ?? name.slug;
  // The order is the rule here. A search or a formula beats the tool's short description, which in
  // turn beats a prompt: `{ text: 'доллар' }` to a tool described as `Курсы валют` tells the
  // description, and tells `доллар` only where the description is too long or absent.
  const { verbs, label, detail } =
    argumentOf(SEARCHED, args) ??
    argumentOf(COUNTED, args) ??
    shortDescription(view, name.tool) ??
    argumentOf(REQUESTED, args) ??
    NOTHING_TOLD;
  const { present, past } = phrased(verbs, detail);
  return {
    present: `${present} — ${connector}`,
    past: `${past} — ${connector}`,
    object: null,
    tally: { kind: 'connector', connector },
    facts: facts(['Где', connector], [label, detail]),
  };
}

interface Told {
  readonly verbs: Verbs;
  readonly label: string;
  readonly detail: string | null;
}

/**
 * The empty label is never shown, since a fact with a null value is dropped.
 */
const NOTHING_TOLD: Told = { verbs: ['Выполняю запрос', 'Выполнил запрос'], label: '', detail: null };

function argumentOf({ names, pattern, verbs, label }: ArgumentKind, args: Readonly<JsonObject>): Told | null {
  // A name may turn up in both lists; that changes nothing, as the first argument with text is
  // taken.
  const alike = Object.keys(args).filter((name) => pattern.test(name));
  const detail = firstArgument(args, [...names, ...alike]);
  return detail === null ? null : { verbs, label, detail };
}

function shortDescription(view: ConnectorView | undefined, tool: string): Told | null {
  const detail = view?.tools.find(({ name }) => name === tool)?.description?.trim();
  // Trimmed before it is measured, so outer spaces and line ends don't count. A line break inside
  // marks a longer text, however short it is.
  if (!detail || detail.length > TOOL_NAME_LIMIT || /[\r\n]/.test(detail)) return null;
  return { verbs: REQUESTED.verbs, label: REQUESTED.label, detail };
}
