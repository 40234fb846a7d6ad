/**
 * Both helpers double inner quotes: a'b becomes 'a''b'.
 */
export const sqlLiteral = (text: string) => `'${text.replaceAll("'", "''")}'`;

export const sqlIdentifier = (name: string) => `"${name.replaceAll('"', '""')}"`;
