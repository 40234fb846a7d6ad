import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import { READ_ONLY_SEARCH_ARGUMENT } from '../../../src/contract/connectors.ts';
import { CALL_TOOL_NAME, SEARCH_TOOLS_NAME } from '../../../src/contract/tool-names.ts';
import { findByWords } from '../../find-by-words.ts';
import type { BoxParts } from '../box-parts.ts';
import { connectedTools } from '../connectors/connector-tools.ts';
import { searchableSkills } from '../skills/shelf.ts';

const MOST_FOUND = 10;

const SEARCH_TOOL: Tool = {
  name: SEARCH_TOOLS_NAME,
  description:
    'Ищет инструменты подключённых сервисов и навыки по словам задачи. Найденный инструмент вызывают через call_tool.',
  inputSchema: {
    type: 'object',
    properties: {
      query: { type: 'string', description: 'Что нужно сделать, в нескольких словах' },
      [READ_ONLY_SEARCH_ARGUMENT]: { type: 'boolean', description: 'Только инструменты, которые ничего не меняют' },
    },
    required: ['query'],
  },
  annotations: { readOnlyHint: true },
};

const CALL_TOOL: Tool = {
  name: CALL_TOOL_NAME,
  description: 'Вызывает инструмент подключённого сервиса, найденный через search_tools.',
  inputSchema: {
    type: 'object',
    properties: {
      name: { type: 'string', description: 'Имя инструмента, как его назвал search_tools' },
      arguments: { type: 'object', description: 'Его аргументы' },
    },
    required: ['name'],
  },
};

/** Under the names by which the engine calls them. */
const connectorTools = ({ database }: BoxParts, personId: string) =>
  connectedTools(database, personId).map(({ connector, tool }) => {
    return { ...tool, name: `${connector.details.slug}-${tool.name}`, connector: connector.name };
  });

export const publishedTools = (parts: BoxParts, personId: string): Tool[] => [
  SEARCH_TOOL,
  CALL_TOOL,
  ...connectorTools(parts, personId).map(({ name, description, inputSchema, group }) => ({
    name,
    description,
    inputSchema: { ...inputSchema, type: 'object' as const },
    annotations: { readOnlyHint: group === 'read', destructiveHint: group === 'destructive' },
  })),
];

/** What fits a task, tools before skills. */
export function searchTools(parts: BoxParts, personId: string, query: string, readOnly: boolean) {
  const tools = connectorTools(parts, personId).filter(({ group }) => !readOnly || group === 'read');
  const found = findByWords(tools, query, ({ name, description, connector }) => `${name} ${description} ${connector}`);
  const skills = findByWords(
    searchableSkills(parts.database, personId),
    query,
    ({ name, details }) => `${name} ${details.description}`,
  );
  return {
    tools: [
      ...found.slice(0, MOST_FOUND).map(({ name, connector, description, inputSchema }) => {
        return { name, connector, description, inputSchema };
      }),
      ...skills.slice(0, MOST_FOUND).map(({ name, details }) => {
        return { kind: 'skill', name, description: details.description };
      }),
    ],
  };
}
