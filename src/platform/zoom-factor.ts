/** How much larger than its natural size a page is at a zoom level. */
export const zoomFactor = (level: number): number => 1.2 ** level;
