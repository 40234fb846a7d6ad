/** As near as this counts as the end: zoomed pages scroll by fractions. */
const END_TOLERANCE_PX = 2;

export const isAtEnd = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) =>
  scrollHeight - scrollTop - clientHeight < END_TOLERANCE_PX;
