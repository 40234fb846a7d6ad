/*
 * Derives what the model is told of a tool from the same Zod schemas that describe its operations.
 * One function wraps arguments into a tool description, the others write the operations as a line
 * of text and as a JSON schema for the batch.
 */
import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import { z } from 'zod';
import type { OperationSchema } from './operation-checker.ts';

/** Without `required` every argument is. */
export function describeTool(
  description: string,
  properties: Record<string, object>,
  required: string[] = Object.keys(properties),
): Omit<Tool, 'name'> {
  return { description, inputSchema: { type: 'object', properties, required, additionalProperties: false } };
}

/** Each operation with its fields; those with a question mark can be left out. */
export function listOperations(schemas: readonly OperationSchema[], hints: Readonly<Record<string, string>> = {}) {
  return schemas
    .map(({ shape }) => {
      const { op, ...fields } = shape;
      // A move with a required `slide` and `to` and an optional `note` reads "move (slide, to,
      // note?)".
      const names = Object.entries<z.ZodType>(fields).map(
        ([name, schema]) => name + (schema.safeParse(undefined).success ? '?' : ''),
      );
      const hint = hints[op.value];
      return `${op.value} (${names.join(', ')}${hint ? `: ${hint}` : ''})`;
    })
    .join('; ');
}

/** The argument that holds a batch. Operations may mean different things by one field. */
export function operationsArgument(schemas: readonly OperationSchema[], maxItems: number): object {
  // For each field its distinct schemas, keyed by their JSON text: two operations with the same
  // integer `slide` leave one entry, while differing ones end up under `anyOf`.
  const meanings = new Map<string, Map<string, object>>();
  for (const { shape } of schemas) {
    const { op: _, ...fields } = shape;
    for (const [name, schema] of Object.entries<z.ZodType>(fields)) {
      const { $schema: _, ...field } = z.toJSONSchema(schema);
      const known = meanings.get(name) ?? new Map();
      meanings.set(name, known.set(JSON.stringify(field), field));
    }
  }
  const properties = {
    op: { type: 'string', enum: schemas.map(({ shape }) => shape.op.value) },
    ...Object.fromEntries(
      [...meanings].map(([name, known]) => [
        name,
        known.size > 1 ? { anyOf: [...known.values()] } : [...known.values()][0],
      ]),
    ),
  };
  // Only `op` is required, since the other fields depend on which operation it names.
  return { type: 'array', minItems: 1, maxItems, items: { type: 'object', properties, required: ['op'] } };
}
