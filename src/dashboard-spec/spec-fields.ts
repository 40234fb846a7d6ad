/*
 * Holds the field schemas that the parts of a dashboard spec are put together from, with refusals
 * worded for the model that wrote the value. Most custom messages quote the given value through
 * `told` and then name what is allowed. Text is trimmed or upper-cased before it is checked, so
 * what comes out of parsing can differ from what went in. The semantic schema is built by a
 * function, because the rule for a missing currency is left to the caller.
 */
import { z } from 'zod';
import { CHART_TYPES, chartTypeMessage } from './charts/chart-types.ts';
import {
  DATE_GRAINS,
  DEFAULT_GRADE,
  GRADES,
  RESERVED_NAMES,
  ROW_WIDTHS,
  SEMANTIC_TYPES,
  SOURCE_KINDS,
} from './vocabulary.ts';

/** What a model has written, as it reads it in a refusal. */
const told = (given: unknown) => JSON.stringify(given) ?? 'missing';

/**
 * The const type parameter keeps the literal values, so the parsed type is their union and not
 * plain string. An absent value is told as `missing`.
 */
export function closedEnum<const Values extends readonly string[]>(values: Values) {
  return z.enum(values, {
    error: ({ input }) => `${told(input)} is not allowed; use one of: ${values.join(', ')}`,
  });
}

/**
 * Trimming comes before the length check, so a text of spaces alone is refused.
 */
export const textField = z.string().trim().min(1);

const notReserved = (name: string) => !RESERVED_NAMES.has(name);
const reserved = { error: ({ input }: { input?: unknown }) => `${told(input)} is reserved; pick another id` };

export const nameField = textField.refine(notReserved, reserved);

/** `{{slice.column}}` can name these only. */
export const SLICE_NAME_RULE = 'ids must match [A-Za-z_][A-Za-z0-9_]* so that {{slice.column}} can refer to them';
/**
 * Built on a plain string and not on textField: nothing is trimmed here, so " a" fails the
 * pattern.
 */
export const sliceNameField = z
  .string()
  .regex(/^[A-Za-z_][A-Za-z0-9_]*$/, SLICE_NAME_RULE)
  .refine(notReserved, reserved);

const CURRENCY_MESSAGE =
  'currency must be an ISO 4217 code such as "RUB", "USD", "EUR" or "GBP"; leave it out when the currency is unknown, the number is then shown without a sign';
/**
 * The order matters: " rub " is trimmed and upper-cased to "RUB" before the pattern sees it. The
 * message is given twice so that a value that is no string gets it too.
 */
export const currencyField = z
  .string(CURRENCY_MESSAGE)
  .trim()
  .toUpperCase()
  .regex(/^[A-Z]{3}$/, CURRENCY_MESSAGE);

/** What a column's values mean. `currency` is what a sum of money without one gets. */
export function semanticOf<Currency extends z.ZodType<string | undefined>>(currency: Currency) {
  // Keeps the literal type of `t`, by which the union picks its member.
  const kind = <Name extends string, Fields extends z.ZodRawShape>(t: Name, fields: Fields) =>
    z.object({ t: z.literal(t), ...fields });
  const unit = z.string().optional();
  return z.discriminatedUnion(
    't',
    [
      kind('count', { unit }),
      kind('money', { currency }),
      kind('percent', {}),
      kind('pp', {}),
      kind('number', { unit, digits: z.int().min(0).max(6).optional() }),
      kind('date', { grain: closedEnum(DATE_GRAINS) }),
      kind('category', { ordinal: z.boolean().optional() }),
      kind('region', {}),
      kind('text', {}),
    ],
    {
      error({ input, code }) {
        // Returning nothing leaves other failures, such as a wrong field inside a known type, with
        // the library's own message.
        if (code !== 'invalid_union') return;
        // Destructuring null would throw; Object() turns it into an empty record, whose `t` is
        // then told as `missing`.
        const { t } = Object(input) as { t?: unknown };
        return `semantic type ${told(t)} is not allowed; use one of: ${SEMANTIC_TYPES.join(', ')}`;
      },
    },
  );
}

export const semanticSchema = semanticOf(currencyField.optional());
export type Semantic = z.infer<typeof semanticSchema>;

const linkSchema = z.object({
  url: z
    .string()
    .trim()
    .regex(/^https?:\/\/[^\s/]/i, 'a link is the address of a web page: http:// or https://'),
  title: z.string().optional(),
});

/** Where numbers come from. */
export const sourceSchema = z.object({
  id: textField,
  kind: closedEnum(SOURCE_KINDS),
  title: textField,
  grade: closedEnum(GRADES).default(DEFAULT_GRADE),
  detail: z.string().optional(),
  links: z.array(linkSchema).optional(),
  /** Its name in the person's list of files. */
  file: z.string().optional(),
  /** The person's own words. */
  quote: z.string().optional(),
  /** This and the next are written by whoever checks the source, never by its author. */
  message: z.string().optional(),
  unconfirmed: z.boolean().optional(),
});
export type Source = z.infer<typeof sourceSchema>;

/**
 * The quotes show that widths are strings. A number sent instead is told without quotes, which
 * makes the difference visible.
 */
const WIDTHS = ROW_WIDTHS.map((width) => `"${width}"`).join(', ');

export const layoutRowSchema = z.object({
  blocks: z
    .array(
      z.object({
        id: textField,
        width: z.enum(ROW_WIDTHS, {
          error: ({ input }) =>
            `${told(input)} is not allowed; use one of the strings ${WIDTHS}; a block left out of rows takes the full width`,
        }),
      }),
    )
    .min(1),
});

/** Values of a column that stand out. */
export const highlightSchema = z.object({ column: textField, values: z.array(z.string()) });

export const chartTypeField = z.enum(CHART_TYPES, { error: ({ input }) => chartTypeMessage(input) });

/** Which column a chart draws as what. */
export const encodingOf = (column: z.ZodType<string>) =>
  z.object({
    x: column.optional(),
    y: z.union([column, z.array(column).min(1)]).optional(),
    color: column.optional(),
    value: column.optional(),
    target: column.optional(),
    size: column.optional(),
    order: column.optional(),
  });
