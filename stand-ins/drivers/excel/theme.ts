/**
 * Builds a complete Office theme as one constant string, from small helpers that wrap colours,
 * fonts and looks in their elements. `ensureTheme` of the workbook adds it under `THEME_TYPE` when
 * there is no theme yet.
 */
const color = (name: string, rgb: string) => `<a:${name}><a:srgbClr val="${rgb}"/></a:${name}>`;
/**
 * The keys become element names in the order they stand here, and the format fixes that order.
 */
const COLORS = {
  dk1: '000000',
  lt1: 'FFFFFF',
  dk2: '44546A',
  lt2: 'E7E6E6',
  accent1: '4472C4',
  accent2: 'ED7D31',
  accent3: 'A5A5A5',
  accent4: 'FFC000',
  accent5: '5B9BD5',
  accent6: '70AD47',
  hlink: '0563C1',
  folHlink: '954F72',
};
const font = (name: string) =>
  `<a:${name}><a:latin typeface="Calibri"/><a:ea typeface=""/><a:cs typeface=""/></a:${name}>`;
/**
 * `phClr` stands for the colour of whatever uses the look, so one fill serves every accent.
 */
const FILL = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
/** Every list of looks needs three. */
const three = (name: string, look: string) => `<a:${name}>${look.repeat(3)}</a:${name}>`;

export const THEME_TYPE = 'application/vnd.openxmlformats-officedocument.theme+xml';

/** For workbooks of programs that write none. */
export const THEME = [
  '<a:theme xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" name="Office"><a:themeElements>',
  `<a:clrScheme name="Office">${Object.entries(COLORS)
    .map(([name, rgb]) => color(name, rgb))
    .join('')}</a:clrScheme>`,
  `<a:fontScheme name="Office">${font('majorFont')}${font('minorFont')}</a:fontScheme>`,
  '<a:fmtScheme name="Office">',
  three('fillStyleLst', FILL),
  three('lnStyleLst', `<a:ln w="6350">${FILL}</a:ln>`),
  three('effectStyleLst', '<a:effectStyle><a:effectLst/></a:effectStyle>'),
  three('bgFillStyleLst', FILL),
  '</a:fmtScheme></a:themeElements></a:theme>',
].join('');
