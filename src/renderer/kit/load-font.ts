/** Loads the font in all its weights, each of which is a file: what is drawn into a chart keeps the font that was there. */
export async function loadFont(): Promise<void> {
  const faces = [...document.fonts].filter(({ family }) => family.replaceAll('"', '') === 'Onest');
  await Promise.all(faces.map((face) => face.load()));
}
