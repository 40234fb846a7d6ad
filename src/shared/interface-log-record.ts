/** What the interface page asks the main process to write into the log. */
export interface InterfaceLogRecord {
  readonly level: 'warn' | 'error';
  readonly message: string;
  readonly fields: Readonly<Record<string, unknown>>;
}
