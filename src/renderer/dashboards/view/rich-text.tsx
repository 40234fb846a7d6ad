import type { ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { plainText } from './plain-text.ts';

interface TextProps {
  readonly spec: ShownSpec;
  readonly text: string;
}

/** One line of a dashboard's text. */
export const InlineText = ({ spec, text }: TextProps) => plainText(spec, text);

/** Paragraphs and lists. */
export const RichText = ({ spec, text }: TextProps) => <p>{plainText(spec, text)}</p>;
