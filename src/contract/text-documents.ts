/** Text documents, of which the server makes an image that can be read in parts. */
const FILE_IMAGE_EXTENSIONS = ['.docx', '.txt', '.md', '.markdown', '.pdf', '.pptx', '.html', '.htm'];

export function isImageableFile(name: string): boolean {
  const dot = name.lastIndexOf('.');
  return dot !== -1 && FILE_IMAGE_EXTENSIONS.includes(name.slice(dot).toLowerCase());
}
