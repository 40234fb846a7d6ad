/**
 * Builds small PDF files as text, without a library: each page becomes a page object and a content
 * stream, and the catalogue and page list in front refer to them by number. The guide supplies
 * enough repeated lines for a document of twelve pages.
 */
const PAGE = { width: 420, height: 595 };

/** A PDF of plain lines, in letters that every reader has. */
export function smallPdf(pages: readonly (readonly string[])[]): string {
  const font = '<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>';
  const isShort = pages.length === 1;
  const objects = pages.flatMap((lines, index) => {
    // Objects 1 and 2 are the catalogue and the page list, so page 0 takes 3 and 4, page 1 takes 5
    // and 6. `kids` below must count the same way.
    const [pageId, contentId] = [3 + index * 2, 4 + index * 2];
    // Brackets and backslashes delimit or escape text in a PDF string, so each gets a backslash.
    const shown = lines.map((line) => `(${line.replace(/[()\\]/g, '\\$&')}) Tj T*`).join('\n');
    const content = `BT /F ${isShort ? 32 : 10} Tf 14 TL 40 ${PAGE.height - 60} Td\n${shown}\nET`;
    return [
      `${pageId} 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${PAGE.width} ${PAGE.height}]/Contents ${contentId} 0 R/Resources${font}>>endobj`,
      `${contentId} 0 obj<</Length ${content.length}>>stream\n${content}\nendstream endobj`,
    ];
  });
  const kids = pages.map((_, index) => `${3 + index * 2} 0 R`).join(' ');
  return [
    '%PDF-1.4',
    '1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj',
    `2 0 obj<</Type/Pages/Kids[${kids}]/Count ${pages.length}>>endobj`,
    ...objects,
    'trailer<</Root 1 0 R>>',
  ].join('\n');
}

const NOTES = [
  'The ferry keeps to the northern shore, where the water is deeper.',
  'After two changes of wind within an hour it rains by the evening.',
  'At low water a ridge of stones shows that old charts call the Comb.',
  'The shoal has moved to the east, and its buoy was moved three times.',
];

/** About 30,000 characters. */
export function guideInEnglish(): readonly (readonly string[])[] {
  // Neighbouring lines differ, as the index moves by three of four: page 0 runs 0, 3, 2, 1. Only
  // chapter 8 has the extra line, which gives a search exactly one place to find.
  return Array.from({ length: 12 }, (_, page) => [
    `Chapter ${page + 1}`,
    ...Array.from({ length: 36 }, (_, line) => NOTES[(page + line * 3) % NOTES.length] ?? ''),
    ...(page === 7 ? ['The harbour master answers on channel twelve.'] : []),
  ]);
}
