/** What was asked of the desktop, in order: the method's name with its owner's, then the arguments. */
export type Asked = [method: string, ...args: unknown[]];
