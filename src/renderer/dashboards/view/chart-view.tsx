/*
 * Draws one chart with its texts and source line and, when asked, a panel with its data. One
 * function builds the drawing from the chart, the palette and the origin of the numbers; another
 * turns a press on a point into row numbers. A press and the button under the texts both end in
 * the same state, which decides whether the panel is open and which rows it marks.
 */
import { useCallback, useContext, useRef, useState } from 'react';
import type { ShownBlock, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { buildChartOption } from '../charts/build-chart-option.ts';
import type { CategoryColors, DrawingContext } from '../charts/chart-context.ts';
import { EChart, useColorScheme } from '../charts/chart-host.tsx';
import type { ECharts } from '../charts/charting-library.ts';
import { listenForPicks } from '../charts/listen-for-picks.ts';
import { pickedRows } from '../charts/picked-points.ts';
import { DataPanel } from '../data/data-panel.tsx';
import { formatNumber } from '../formatting/numbers.ts';
import { PALETTE } from '../formatting/palette.ts';
import { originLine, provenanceLine } from '../origins/provenance.ts';
import { ControlsContext, NumberOriginContext } from '../view-services.ts';
import { plainText } from './plain-text.ts';
import { InlineText } from './rich-text.tsx';
import { SourceLine } from './source-line.tsx';

interface ChartViewProps {
  readonly spec: ShownSpec;
  readonly block: Extract<ShownBlock, { kind: 'chart' }>;
  readonly categories: CategoryColors;
}

/**
 * The panel is open, but no point was pressed. This differs from null, which means closed.
 */
const NO_POINT: ReadonlySet<number> = new Set();

/** A chart with its texts, and the data behind the point that was pressed. */
export function ChartView({ spec, block, categories }: ChartViewProps) {
  const { id, chart } = block;
  const { title, subtitle, drawn } = chart;
  const palette = PALETTE[useColorScheme()];
  const controls = useContext(ControlsContext);
  const origin = useContext(NumberOriginContext);
  // Keeps the chart along with the rows, because row numbers hold only for the chart they were
  // picked in. The comparison is by identity, so an equal but newly built chart also closes the
  // panel.
  const [picked, setPicked] = useState<{ readonly of: typeof chart; readonly rows: ReadonlySet<number> } | null>(null);
  // A new version closes the data of the old one.
  if (picked && picked.of !== chart) setPicked(null);

  // Picking a point changes none of the dependencies, so opening or closing the panel leaves this
  // the same function. A change of colour scheme changes the palette and so yields a new one.
  const draw = useCallback(
    (context: DrawingContext) =>
      buildChartOption(chart, {
        ...{ ...context, palette, categories },
        provenanceLine: provenanceLine(spec, block),
        originLine: originLine(spec, block, origin),
      }),
    [spec, block, chart, categories, palette, origin],
  );
  const listen = (instance: ECharts) =>
    listenForPicks(instance, chart.type, (pick) => {
      // A press that leads to no row leaves the panel as it was.
      const rows = pickedRows(chart, pick);
      if (rows.length > 0) setPicked({ of: chart, rows: new Set(rows) });
    });

  const plainTitle = plainText(spec, title);
  const toData = useRef<HTMLButtonElement>(null);
  const close = () => {
    setPicked(null);
    // The panel goes away together with its close button, so the focus returns to the button that
    // opens it, without moving the page.
    toData.current?.focus({ preventScroll: true });
  };
  return (
    <>
      <div className="ch-title">
        <InlineText spec={spec} text={title} />
      </div>
      {subtitle && (
        <div className="ch-sub">
          <InlineText spec={spec} text={subtitle} />
        </div>
      )}
      {drawn && (
        <div className="ch-sub">
          Показано {formatNumber(drawn.shown, 0)} из {formatNumber(drawn.of, 0)}
        </div>
      )}
      {controls && (
        // Points can only be pressed with a pointer.
        <button
          ref={toData}
          type="button"
          className="to-data"
          aria-label={`Данные графика: ${plainTitle}`}
          aria-expanded={picked !== null}
          onClick={() => setPicked(picked ? null : { of: chart, rows: NO_POINT })}
        >
          Данные графика
        </button>
      )}
      <EChart id={id} label={plainTitle} className="ch" draw={draw} onReady={listen} viewKey={chart} />
      <SourceLine spec={spec} block={block} />
      {controls && picked && (
        <DataPanel chart={chart} title={plainTitle} blockId={id} picked={picked.rows} onClose={close} />
      )}
    </>
  );
}
