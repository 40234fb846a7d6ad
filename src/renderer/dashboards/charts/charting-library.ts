import {
  BarChart,
  BoxplotChart,
  CustomChart,
  FunnelChart,
  HeatmapChart,
  LineChart,
  ParallelChart,
  PieChart,
  RadarChart,
  ScatterChart,
  SunburstChart,
  ThemeRiverChart,
  TreemapChart,
} from 'echarts/charts';
import {
  DataZoomSliderComponent,
  GraphicComponent,
  GridComponent,
  LegendComponent,
  ParallelComponent,
  PolarComponent,
  RadarComponent,
  SingleAxisComponent,
  TooltipComponent,
  VisualMapComponent,
} from 'echarts/components';
import { use } from 'echarts/core';
import { LabelLayout } from 'echarts/features';
import { CanvasRenderer, SVGRenderer } from 'echarts/renderers';

// Only what charts use: the library is twice as large.
use([
  ...[BarChart, BoxplotChart, CustomChart, FunnelChart, HeatmapChart, LineChart, ParallelChart, PieChart, RadarChart],
  ...[ScatterChart, SunburstChart, ThemeRiverChart, TreemapChart],
  ...[DataZoomSliderComponent, GraphicComponent, GridComponent, LegendComponent],
  ...[ParallelComponent, PolarComponent, RadarComponent, SingleAxisComponent, TooltipComponent, VisualMapComponent],
  ...[LabelLayout, CanvasRenderer, SVGRenderer],
]);

export { type ECharts, init } from 'echarts/core';
