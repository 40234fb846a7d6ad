/*
 * Draws a chart that was read from a presentation as an SVG string, with echarts and without a
 * page. The options come in two halves: what surrounds the plot, and the axes and series, which
 * depend on the kind of chart. Pies and doughnuts have no axes, scatter charts have two axes of
 * numbers, and other kinds become bars or lines over categories.
 */
import { BarChart, LineChart, PieChart, ScatterChart } from 'echarts/charts';
import { GridComponent, LegendComponent, TitleComponent } from 'echarts/components';
import { init, use } from 'echarts/core';
import { SVGRenderer } from 'echarts/renderers';
import type { ReadChart } from './chart-data.ts';

// The core of echarts brings no charts or renderers along, so whatever the options below use must
// be registered here.
use([BarChart, LineChart, PieChart, ScatterChart, GridComponent, LegendComponent, TitleComponent, SVGRenderer]);

/** The chart as a picture that can stand in a page. */
export function chartSvg(chart: ReadChart, width: number, height: number, colors: readonly string[]): string {
  const drawing = init(null, null, { renderer: 'svg', ssr: true, width, height });
  try {
    drawing.setOption({ animation: false, color: [...colors], ...titleAndLegend(chart), ...optionOf(chart) });
    return drawing.renderToSVGString();
  } finally {
    // The instance is released even when drawing throws.
    drawing.dispose();
  }
}

/** The labels of the axes stand within its measures. */
const WITH_LABELS = { outerBoundsMode: 'same', outerBoundsContain: 'axisLabel' };

const isRound = ({ kind }: ReadChart) => kind === 'pieChart' || kind === 'doughnutChart';

function titleAndLegend(chart: ReadChart): object {
  // The legend of a round chart names its slices, so one series is enough to need it.
  const hasLegend = isRound(chart) || chart.series.length > 1;
  return {
    title: { text: chart.title, left: 'center', textStyle: { fontSize: 18, fontWeight: 'normal' } },
    legend: { show: hasLegend, bottom: 0 },
    grid: { top: chart.title ? 44 : 12, bottom: hasLegend ? 36 : 8, left: 8, right: 16, ...WITH_LABELS },
  };
}

function optionOf(chart: ReadChart): object {
  const { kind, series, categories, isLying, isStacked } = chart;
  if (isRound(chart)) {
    // Each further series is a ring 15 points farther out: the first doughnut ring spans 35% to
    // 48%, the second 50% to 63%.
    return {
      series: series.map(({ name, values }, ring) => ({
        type: 'pie',
        name,
        radius: kind === 'pieChart' ? '75%' : [`${35 + ring * 15}%`, `${48 + ring * 15}%`],
        data: values.map((value, index) => ({ name: categories[index] ?? '', value })),
        label: { show: false },
      })),
    };
  }
  if (kind === 'scatterChart') {
    // Without places, the points stand at 1, 2, 3 and so on.
    return {
      xAxis: { type: 'value', scale: true },
      yAxis: { type: 'value' },
      series: series.map(({ name, values, places }) => ({
        type: 'scatter',
        name,
        data: values.map((value, index) => [places?.[index] ?? index + 1, value]),
      })),
    };
  }
  const isBar = kind === 'barChart';
  const labels = {
    type: 'category',
    data: [...categories],
    inverse: isLying,
    boundaryGap: kind !== 'areaChart',
    axisLabel: { interval: 0, hideOverlap: true },
  };
  // Labels take a decimal comma, so 2.5 reads 2,5.
  const numbers = { type: 'value', axisLabel: { formatter: (value: number) => String(value).replace('.', ',') } };
  return {
    xAxis: isLying ? numbers : labels,
    yAxis: isLying ? labels : numbers,
    series: series.map(({ name, values }) => ({
      type: isBar ? 'bar' : 'line',
      name,
      data: [...values],
      ...(isStacked && { stack: 'all' }),
      showSymbol: chart.showsPoints,
      ...(kind === 'areaChart' && { areaStyle: {} }),
    })),
  };
}
