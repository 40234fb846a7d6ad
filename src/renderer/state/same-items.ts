/**
 * Compares by identity and position: equal copies or another order count as different.
 */
export const sameItems = (items: readonly unknown[], others: readonly unknown[]) =>
  items.length === others.length && items.every((item, index) => item === others[index]);
