/** As many points as a printed page shows. */
const POINTS = 2;

/** A drawn diagram as a picture for other programs, few of which read drawings. */
export async function diagramPicture(drawing: SVGSVGElement): Promise<string> {
  const { width, height } = drawing.viewBox.baseVal;
  const copy = drawing.cloneNode(true) as SVGSVGElement;
  copy.setAttribute('width', String(width * POINTS));
  copy.setAttribute('height', String(height * POINTS));
  const image = new Image();
  image.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(copy))}`;
  await image.decode();
  const canvas = document.createElement('canvas');
  canvas.width = width * POINTS;
  canvas.height = height * POINTS;
  const context = canvas.getContext('2d');
  if (!context) return '';
  // Documents and letters are white.
  if (matchMedia('(prefers-color-scheme: dark)').matches) context.filter = 'invert(1) hue-rotate(180deg)';
  context.fillStyle = getComputedStyle(document.documentElement).getPropertyValue('--background');
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, 0, 0);
  return canvas.toDataURL();
}
