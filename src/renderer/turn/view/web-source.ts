/** A page that the answer rests on. */
export interface WebSource {
  readonly url: string;
  readonly title: string;
  /** Null where the title was made of the address. */
  readonly host: string | null;
}
