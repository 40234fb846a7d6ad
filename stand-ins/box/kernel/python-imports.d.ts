/**
 * Types a Python file imported with `?raw` as its source text.
 */
declare module '*.py?raw' {
  const source: string;
  export default source;
}
