/** The scripts of web pages as one expression; needs the build's plugins. */
export { default } from '../src/page-scripts/page-scripts.ts?script';
