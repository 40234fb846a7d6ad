/** The scripts of web pages as one expression; needs the build's plugins. */
export { default } from '../src/main/page/runtime/page-scripts.ts?script';
