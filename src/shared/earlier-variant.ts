import { z } from 'zod';
import { type EngineMessage, engineIdSchema } from './engine-session.ts';

/** Where messages stood whose place others have taken. */
export const variantPlaceSchema = z.object({
  /** The person's last message before them, as the engine called it; null where they began the chat. */
  after: engineIdSchema.nullable(),
  /** The same question was asked again: it has one more answer. */
  isAskedAnew: z.boolean(),
});

/** A question that others have taken the place of, with all that followed it. */
export interface EarlierVariant extends Readonly<z.infer<typeof variantPlaceSchema>> {
  readonly messages: readonly EngineMessage[];
}

/** Asks for the one that was replaced last before the named one, or last of all. */
export const variantRequestSchema = z.object({ sessionID: engineIdSchema, before: z.string().nullable() });
export type VariantRequest = Readonly<z.infer<typeof variantRequestSchema>>;

export interface NamedVariant extends EarlierVariant {
  readonly name: string;
}
