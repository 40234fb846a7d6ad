export { openCover } from './cover.ts';
export { openFileBrowser } from './file-browser.ts';
export { openMessageBox } from './message-box.ts';
