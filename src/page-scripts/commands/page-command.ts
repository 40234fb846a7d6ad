/** A command of the scripts in a page: only plain data crosses. */
export interface PageCommand<Arguments = Record<never, never>, Answer = unknown> {
  readonly arguments: Arguments;
  readonly answer: Answer;
}
