import { z } from 'zod';

const describe = (/** @type {unknown} */ definition) => definition;

/** Describes a tool to the engine: the types of its arguments follow from their schema. */
export const tool = Object.assign(describe, { schema: z });
