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
      const names = Object.entries<z.ZodType>(fields).map(
        ([name, schema]) => name + (schema.safeParse(undefined).success ? '?' : ''),
      );
      const hint = hints[op.value];
      return `${op.value} (${names.join(', ')}${hint ? `: ${hint}` : ''})`;
    })
    .join('; ');
}

/** The argument that holds a batch. A field means the same in every operation that has it. */
export function operationsArgument(schemas: readonly OperationSchema[], maxItems: number): object {
  const properties: Record<string, object> = {
    op: { type: 'string', enum: schemas.map(({ shape }) => shape.op.value) },
  };
  for (const { shape } of schemas) {
    for (const [name, schema] of Object.entries<z.ZodType>(shape)) {
      const { $schema: _, ...field } = z.toJSONSchema(schema);
      properties[name] ??= field;
    }
  }
  return { type: 'array', minItems: 1, maxItems, items: { type: 'object', properties, required: ['op'] } };
}
