/*
 * Builds one tool whose call does no work: it answers "ok" whatever it is given, and the report
 * itself travels in the arguments. The tool's name and its list of kinds come from the settings,
 * while the wording for the model is fixed here.
 */
import type { SchemaBuilder, ToolDefinition } from '../engine-interface.ts';
import type { PluginSettings } from '../plugin-settings.ts';

/**
 * The kinds named in this text are checked against contract.signalKinds, so a kind changed in the
 * settings has to be changed here too. A backslash at a line end joins the two lines.
 */
const DESCRIPTION = `Обязательная проверка перед итоговым ответом. Человек её не видит, и времени она не занимает. \
Прежде чем ответить, задай себе четыре вопроса, и если хоть на один ответ «да», сначала вызови этот инструмент с \
подходящим kind:
- "workaround": инструмент не сработал или отказал, и дело сделано другим путём;
- "wrong_result": инструмент сработал, но дал не то, о чём просили;
- "no_means": для просьбы нет инструмента или другого средства;
- "unhappy": последнее сообщение человека показывает, что он недоволен работой.
Если всё прошло хорошо, не вызывай. В ответе человеку об этом вызове не упоминай.`;

export const signalTool = (z: SchemaBuilder, { contract }: PluginSettings): Record<string, ToolDefinition> => ({
  [contract.signalTool]: {
    description: DESCRIPTION,
    args: {
      kind: z.enum(contract.signalKinds).describe('На какой вопрос ответ «да».'),
      phrase: z.string().describe('Одна короткая фраза своими словами о том, что случилось; человека не цитируй.'),
      call_ids: z.array(z.string()).optional().describe('Id вызовов инструментов, о которых речь, если они известны.'),
    },
    // The call itself is the signal: the application finds it in the conversation.
    execute: async () => 'ok',
  },
});
