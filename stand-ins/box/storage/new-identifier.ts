/*
 * Makes twelve-character random identifiers that can stand in a URL.
 */
import { randomBytes } from 'node:crypto';

export const newIdentifier = () => randomBytes(9).toString('base64url');
