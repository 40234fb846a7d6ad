declare module '*?script' {
  const text: string;
  export default text;
}
declare module '*?page' {
  const text: string;
  export default text;
}
