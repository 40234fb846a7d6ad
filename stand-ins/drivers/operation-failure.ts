/** Why an operation can't be carried out; the agent knows what to do about each code. */
export class OperationFailure extends Error {
  override readonly name = 'OperationFailure';
  readonly code: string;

  constructor(code: string, message: string, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
  }
}
