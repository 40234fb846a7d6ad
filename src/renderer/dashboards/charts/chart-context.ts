import type { EChartsCoreOption } from 'echarts/core';
import type { Palette } from '../formatting/palette.ts';

/** The page's own colours and font, as charts draw with them. */
export interface ChartTheme {
  readonly font: string;
  readonly text: string;
  readonly muted: string;
  readonly grid: string;
  readonly axis: string;
  readonly surface: string;
  readonly popover: string;
  readonly border: string;
  readonly hover: string;
}

/** What is known of the place when a chart is drawn there. */
export interface DrawingContext {
  /** In pixels. */
  readonly width: number;
  readonly theme: ChartTheme;
  /** Whether marks may grow into their places. */
  readonly animate: boolean;
  readonly print: boolean;
  /** The reader can zoom, pick points and hide series. */
  readonly controls: boolean;
  /** The names of those that the reader has hidden. They count for no total. */
  readonly hidden: ReadonlySet<string>;
}

/** The place of each category's colour in the palette: one name has one colour on all charts of a dashboard. */
export interface CategoryColors {
  readonly index: ReadonlyMap<string, number>;
}

/** What every builder of an option record is given. */
export interface ChartContext extends DrawingContext {
  readonly palette: Palette;
  readonly categories: CategoryColors;
  /** Both stand at the foot of tooltips; empty for none. */
  readonly provenanceLine: string;
  readonly originLine: string;
}

export interface ChartDrawing {
  readonly option: EChartsCoreOption;
  /** In pixels. */
  readonly height: number;
}
