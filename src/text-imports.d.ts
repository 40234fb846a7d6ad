/**
 * Tells TypeScript that an import with one of these suffixes has a string as its default export.
 */
declare module '*?raw' {
  const text: string;
  export default text;
}
declare module '*?script' {
  const text: string;
  export default text;
}
declare module '*?page' {
  const text: string;
  export default text;
}
declare module '*?module' {
  const text: string;
  export default text;
}
declare module '*?url&inline' {
  const address: string;
  export default address;
}
