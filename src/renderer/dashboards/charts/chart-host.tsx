import './charts.css';
import type { EChartsCoreOption } from 'echarts/core';
import { useContext, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useMediaQuery, useReducedMotion } from '../../kit/use-media-query.ts';
import { ControlsContext, PrintContext } from '../view-services.ts';
import type { ChartDrawing, ChartTheme, DrawingContext } from './chart-context.ts';
import { type ECharts, init } from './charting-library.ts';
import { whenItsTurn } from './draw-turns.ts';
import { CHART_FONT } from './pieces/labels.ts';

interface EChartProps {
  /** Of the block that it belongs to. */
  readonly id: string;
  /** A canvas tells nothing to those who can't see it. */
  readonly label: string;
  readonly className: string;
  /** A new function means a new chart. */
  readonly draw: (context: DrawingContext) => ChartDrawing;
  readonly onReady?: (chart: ECharts) => void;
  /** What the reader chose to see is kept as long as it stays the same. */
  readonly viewKey?: unknown;
}

/** Where a chart is drawn: anew for each width and colour scheme, with what the reader hid and zoomed kept. */
export function EChart({ id, label, className, draw, onReady, viewKey }: EChartProps) {
  const place = useRef<HTMLDivElement>(null);
  const print = useContext(PrintContext);
  const controls = useContext(ControlsContext) && !print;
  const scheme = useColorScheme();
  const calm = useReducedMotion();
  const [failed, setFailed] = useState(false);
  const kept = useRef<{ readonly key: unknown; readonly view: KeptView }>({ key: viewKey, view: {} });

  const ready = useEffectEvent((chart: ECharts) => onReady?.(chart));
  const mayMove = useEffectEvent(() => !print && !calm);
  const keptView = useEffectEvent(() => {
    if (kept.current.key !== viewKey) kept.current = { key: viewKey, view: {} };
    return kept.current.view;
  });

  // The colours are read from the page: another scheme needs another drawing.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the scheme isn't named in it.
  useLayoutEffect(() => {
    const element = place.current;
    if (!element) return;
    setFailed(false);
    element.hidden = false;
    return showChart({
      ...{ element, draw, print, controls, view: keptView(), animate: mayMove(), onReady: (chart) => ready(chart) },
      onFailed(error) {
        console.error(`Artifact chart "${id}" failed to render`, error);
        setFailed(true);
      },
    });
  }, [id, draw, scheme, print, controls]);

  return (
    <>
      {failed && <p className="ch-failed">Не удалось нарисовать график</p>}
      <div ref={place} role="img" aria-label={label} className={className} data-chart={id} hidden={failed} />
    </>
  );
}

export const useColorScheme = () => (useMediaQuery('(prefers-color-scheme: dark)') ? 'dark' : 'light');

/** What the reader chose to see of a chart. */
interface KeptView {
  /** Which series are shown, by their names. */
  legend?: Readonly<Record<string, boolean>>;
  /** In percent of the axis. */
  zoom?: { readonly start: number; readonly end: number };
}

interface ChartStage extends Pick<DrawingContext, 'animate' | 'print' | 'controls'> {
  readonly element: HTMLDivElement;
  readonly draw: EChartProps['draw'];
  readonly view: KeptView;
  readonly onReady: (chart: ECharts) => void;
  readonly onFailed: (error: unknown) => void;
}

/** Answers how to take the chart away. */
function showChart({ element, draw, print, controls, view, animate, onReady, onFailed }: ChartStage): () => void {
  let chart: ECharts | null = null;
  let drawnWidth = 0;
  let leaveTurn = () => {};

  const stop = () => {
    leaveTurn();
    observer.disconnect();
    chart?.dispose();
    chart = null;
    element.removeAttribute('data-drawn');
  };
  const guarded = (work: () => void) => {
    try {
      work();
    } catch (error) {
      stop();
      onFailed(error);
    }
  };
  const measured = (moving: boolean) => {
    const width = element.clientWidth;
    const hidden = new Set(Object.entries(view.legend ?? {}).flatMap(([name, shown]) => (shown ? [] : name)));
    const theme = readChartTheme(element);
    const drawing = draw({ width, theme, animate: animate && moving, print, controls, hidden });
    element.style.height = `${drawing.height}px`;
    return { width, drawing };
  };
  const render = ({ width, drawing }: ReturnType<typeof measured>) => {
    drawnWidth = width;
    if (chart) {
      chart.getZr().resize();
    } else {
      // On paper and in miniature, only lines stay sharp.
      chart = init(element, null, { renderer: controls ? 'canvas' : 'svg' });
      chart.on('finished', () => element.setAttribute('data-drawn', ''));
      if (controls) {
        keepView(chart, view);
        // Totals change with it.
        chart.on('legendselectchanged', () => guarded(() => chart?.setOption(measured(true).drawing.option)));
        onReady(chart);
      }
    }
    chart.setOption(drawing.option, { notMerge: true });
    if (controls) restoreView(chart, drawing.option, view);
  };
  let first: ReturnType<typeof measured> | null = null;
  const redraw = () => {
    const width = element.clientWidth;
    // One that isn't shown has no width.
    if (width === 0 || width === drawnWidth) return;
    guarded(() => render(first?.width === width ? first : measured(chart === null)));
    first = null;
  };

  const observer = new ResizeObserver(() => {
    leaveTurn();
    leaveTurn = whenItsTurn(redraw);
  });
  guarded(() => {
    // Its height is taken at once, so that nothing jumps when its turn comes.
    if (element.clientWidth > 0) first = measured(true);
    observer.observe(element);
  });
  return stop;
}

function readChartTheme(element: Element): ChartTheme {
  const style = getComputedStyle(element);
  const color = (name: string) => style.getPropertyValue(name).trim();
  return {
    font: CHART_FONT,
    text: color('--foreground'),
    muted: color('--muted-foreground'),
    grid: color('--chart-grid'),
    axis: color('--chart-axis'),
    surface: color('--card'),
    popover: color('--popover'),
    border: color('--border'),
    hover: color('--chart-hover'),
  };
}

interface ZoomEvent {
  readonly start?: number;
  readonly end?: number;
  readonly batch?: readonly ZoomEvent[];
}

function keepView(chart: ECharts, view: KeptView): void {
  chart.on('legendselectchanged', (event) => {
    view.legend = { ...(event as { selected: Readonly<Record<string, boolean>> }).selected };
  });
  // Left to itself, a hidden one fades all others out when the pointer is on its name.
  chart.on('highlight', (event) => {
    const { seriesName, name } = event as { seriesName?: string; name?: string };
    if (view.legend?.[seriesName ?? name ?? ''] === false) chart.dispatchAction({ type: 'downplay', seriesName, name });
  });
  chart.on('datazoom', (event) => {
    const { batch, ...whole } = event as ZoomEvent;
    const { start, end } = batch?.[0] ?? whole;
    if (start !== undefined && end !== undefined) view.zoom = { start, end };
  });
}

function restoreView(chart: ECharts, option: EChartsCoreOption, { legend, zoom }: KeptView): void {
  if (legend && option.legend) chart.setOption({ legend: { selected: legend } });
  if (zoom && option.dataZoom) chart.dispatchAction({ type: 'dataZoom', dataZoomIndex: 0, ...zoom });
}
