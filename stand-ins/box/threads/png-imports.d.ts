/**
 * Lets TypeScript accept inline PNG imports, typed as a string.
 */
declare module '*.png?inline' {
  const dataUrl: string;
  export default dataUrl;
}
