import type { FrameProcess } from '../../chromium/frame-processes.ts';
import type { WebFileRequest } from '../web-pages.ts';

/** Has the person choose the files that the frames of a process ask for; Chromium's own window would never be seen. */
export function chooseFilesIn(
  { session }: FrameProcess,
  choose: (request: WebFileRequest) => Promise<readonly string[] | null>,
): void {
  const answer = async (backendNodeId: number): Promise<void> => {
    const { node } = await session.send('DOM.describeNode', { backendNodeId });
    const files = await choose(requestOf(node.attributes ?? []));
    if (files && files.length > 0) {
      await session.send('DOM.setFileInputFiles', { files: [...files], backendNodeId });
      return;
    }
    const { object } = await session.send('DOM.resolveNode', { backendNodeId });
    await session.send('Runtime.callFunctionOn', {
      ...(object.objectId && { objectId: object.objectId }),
      functionDeclaration: "function () { this.dispatchEvent(new Event('cancel', { bubbles: true })); }",
    });
  };
  session.on('Page.fileChooserOpened', ({ backendNodeId }) => {
    // The frame may have gone while the person was choosing.
    if (backendNodeId !== undefined) answer(backendNodeId).catch(() => {});
  });
  session.send('Page.setInterceptFileChooserDialog', { enabled: true }).catch(() => {});
}

/** Takes names and values in turn. */
function requestOf(attributes: readonly string[]): WebFileRequest {
  const attribute = (name: string) => {
    const at = attributes.findIndex((text, index) => index % 2 === 0 && text === name);
    return at < 0 ? null : (attributes[at + 1] ?? '');
  };
  const folder = attribute('webkitdirectory') !== null;
  const accept = (attribute('accept') ?? '').split(',').map((kind) => kind.trim().replace(/^\./, '').toLowerCase());
  return {
    pick: folder ? 'folder' : attribute('multiple') === null ? 'file' : 'files',
    accept: accept.filter((kind) => kind !== ''),
  };
}
