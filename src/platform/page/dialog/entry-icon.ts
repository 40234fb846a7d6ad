/**
 * Draws an entry's icon as an SVG outline, with a class by which styles can tell folders from
 * files. `createElementNS` is needed because `createElement` would make HTML elements that don't
 * draw.
 */
const SVG = 'http://www.w3.org/2000/svg';
const FOLDER = 'M3 18V6a1 1 0 0 1 1-1h5l2 2.5h9a1 1 0 0 1 1 1V18a1 1 0 0 1-1 1H4a1 1 0 0 1-1-1z';
const FILE = 'M14 3H7a1 1 0 0 0-1 1v16a1 1 0 0 0 1 1h10a1 1 0 0 0 1-1V7zM14 3v4h4';

export function entryIcon(isFolder: boolean): SVGElement {
  const icon = document.createElementNS(SVG, 'svg');
  icon.setAttribute('viewBox', '0 0 24 24');
  icon.setAttribute('class', isFolder ? 'folder' : 'file');
  const outline = document.createElementNS(SVG, 'path');
  outline.setAttribute('d', isFolder ? FOLDER : FILE);
  icon.append(outline);
  return icon;
}
