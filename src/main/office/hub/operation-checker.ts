/*
 * Builds a checker from strict operation schemas, which takes a whole batch and returns either the
 * parsed operations or one message about what is wrong. Each operation is looked up by its `op`,
 * tested for signs that another one was meant, freed of harmless extra fields and then parsed. One
 * faulty operation refuses the batch, so the caller gets no partial list.
 */
import type { z } from 'zod';
import { isJsonObject, type JsonObject, ownEntry } from '../../../contract/json-object.ts';

const MAX_NAMED_OPERATIONS = 5;
export const NOTHING_CHANGED = 'Nothing was changed.';

/** A strict record whose `op` names it. */
export type OperationSchema = z.ZodObject<{ op: z.ZodLiteral<string> }>;

/** Fields by which a model shows that it meant another operation, and that operation. */
type Meant = Readonly<Record<string, Readonly<Record<string, string>>>>;

type Checked<Operation> =
  | { readonly ok: true; readonly operations: readonly Operation[]; readonly ignoredFields: readonly string[] }
  | { readonly ok: false; readonly message: string };

/** Checks a batch as the model wrote it, and tells of everything wrong in it at once. */
export function operationChecker<Schema extends OperationSchema>(schemas: readonly Schema[], meant: Meant = {}) {
  const byName = new Map<unknown, Schema>(schemas.map((schema) => [schema.shape.op.value, schema]));
  const names = [...byName.keys()].join(', ');
  // Fields of all operations together, to tell a field that is merely misplaced from one that
  // nobody knows.
  const offeredFields = new Set(schemas.flatMap((schema) => Object.keys(schema.shape)));

  /** The problem with the operation, or the operation. */
  function check(operation: unknown, at: string, ignored: string[]): string | z.infer<Schema> {
    if (!isJsonObject(operation)) return `${at} is an object.`;
    const schema = byName.get(operation.op);
    if (!schema) return `${at}.op is one of ${names}.`;
    const op = String(operation.op);
    // Has to come before foreign fields are left out: with `{ delete: { to: 'move' } }`, a delete
    // with `to: 2` would otherwise lose its `to` and pass as a plain delete.
    for (const [field, other] of Object.entries(ownEntry(meant, op) ?? {})) {
      if ((ownEntry(operation, field) ?? null) === null) continue;
      return `${at} (${op}): ${field} belongs to ${other}; use that operation if that is what you meant.`;
    }
    const own: JsonObject = {};
    for (const [field, value] of Object.entries(operation)) {
      const fieldSchema = ownEntry<z.core.$ZodType>(schema.shape, field);
      // Left out are an optional field that is null and a field that only other operations have. A
      // required field that is null, and a field unknown to all, stay in, so that the strict
      // schema reports them.
      if (fieldSchema ? value === null && isOptional(fieldSchema) : offeredFields.has(field)) {
        if (!fieldSchema) ignored.push(`${at}.${field}`);
      } else own[field] = value;
    }
    const read = schema.safeParse(own);
    return read.success ? read.data : `${at} (${op}): ${faults(op, schema, own, read.error)}. ${signature(op, schema)}`;
  }

  return (operations: readonly unknown[]): Checked<z.infer<Schema>> => {
    const ignoredFields: string[] = [];
    const problems: string[] = [];
    const checked: z.infer<Schema>[] = [];
    for (const [index, operation] of operations.entries()) {
      const result = check(operation, `operations[${index}]`, ignoredFields);
      if (typeof result === 'string') problems.push(result);
      else checked.push(result);
    }
    if (problems.length === 0) return { ok: true, operations: checked, ignoredFields };
    // Seven problems give five sentences and "Problems in 2 more."; with five or fewer nothing is
    // added.
    const more = problems.length - MAX_NAMED_OPERATIONS;
    const told = [
      ...problems.slice(0, MAX_NAMED_OPERATIONS),
      ...(more > 0 ? [`Problems in ${more} more.`] : []),
      NOTHING_CHANGED,
    ];
    return { ok: false, message: told.join(' ') };
  };
}

/**
 * Asks the schema itself: whatever accepts undefined can be left out, a field with a default too.
 */
const isOptional = (schema: z.core.$ZodType) => (schema as z.ZodType).safeParse(undefined).success;

function faults(op: string, schema: OperationSchema, operation: JsonObject, error: z.ZodError): string {
  // A required field given as null is not missing; it is told with the message of its schema.
  const missing = Object.entries<z.core.$ZodType>(schema.shape)
    .filter(([field, fieldSchema]) => operation[field] === undefined && !isOptional(fieldSchema))
    .map(([field]) => field);
  // Zod also raises an issue for each missing field, which would tell it twice. Issues deeper
  // inside, such as `box.left`, have a longer path and stay.
  const others = error.issues
    .filter(({ path }) => path.length !== 1 || !missing.includes(String(path[0])))
    .map((issue) => {
      if (issue.code === 'unrecognized_keys') {
        const place = [op, ...issue.path].join('.');
        return issue.keys.length > 1
          ? `${issue.keys.join(', ')} are not fields of ${place}`
          : `${issue.keys[0]} is not a field of ${place}`;
      }
      return issue.path.length > 0 ? `${issue.path.join('.')}: ${issue.message}` : issue.message;
    });
  const required = missing.length > 0 ? [`${missing.join(', ')} ${missing.length > 1 ? 'are' : 'is'} required`] : [];
  return [...required, ...others].join('; ');
}

function signature(op: string, { shape }: OperationSchema): string {
  const fields = Object.entries<z.core.$ZodType>(shape).filter(([field]) => field !== 'op');
  const list = (optional: boolean) =>
    fields
      .filter(([, schema]) => isOptional(schema) === optional)
      .map(([field]) => field)
      .join(', ');
  const optional = list(true);
  // Without optional fields the list is an empty string, and the second clause falls away.
  return `${op} takes ${list(false)}${optional && `, and optionally ${optional}`}.`;
}
