/*
 * Runs the chart component in a real browser and checks what survives a redraw and what happens
 * when drawing fails or has no room. The first test acts on the chart instances that onReady
 * collects and reads their state back through getOption; the second looks at the page and the
 * console.
 */
import '../../theme.css';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { emulateMedia } from '../../testing/emulate-media.ts';
import type { DrawingContext } from './chart-context.ts';
import { EChart } from './chart-host.tsx';
import type { ECharts } from './charting-library.ts';

const months = Array.from({ length: 20 }, (_, month) => `М${month}`);

/**
 * Kept outside the component so that rerenders pass the same function; a new one would build a new
 * chart. The hidden names are written into the drawing, where the test can read them.
 */
const draw = ({ hidden }: Pick<DrawingContext, 'hidden'>) => ({
  height: 200,
  option: {
    animation: false,
    legend: { data: ['План', 'Факт'] },
    // Stands for a total, which counts only what is shown.
    graphic: [{ type: 'text', style: { text: [...hidden].join() } }],
    dataZoom: [{ type: 'slider' }],
    xAxis: { type: 'category', data: months },
    yAxis: {},
    series: ['План', 'Факт'].map((name) => ({ type: 'line', name, data: months.map((_, place) => place) })),
  },
});

interface Seen {
  readonly graphic: readonly [{ readonly elements: readonly [{ readonly style: { readonly text: string } }] }];
  readonly legend: readonly [{ readonly selected: Readonly<Record<string, boolean>> }];
  readonly dataZoom: readonly [{ readonly start: number; readonly end: number }];
}

test('what the reader hid and zoomed stays through another width and colour scheme, and ends with a new version', async () => {
  await emulateMedia({ 'prefers-color-scheme': 'light' });
  const charts: ECharts[] = [];
  const view = (width: number, version: string) => (
    <div style={{ width }}>
      <EChart
        id="a"
        label="План и факт"
        className="ch"
        draw={draw}
        onReady={(chart) => charts.push(chart)}
        viewKey={version}
      />
    </div>
  );
  // Reads the newest chart. A series missing from the selection map counts as shown.
  const seen = () => {
    const { legend, dataZoom, graphic } = charts.at(-1)!.getOption() as unknown as Seen;
    const { text } = graphic[0].elements[0].style;
    return [legend[0].selected.Факт ?? true, text, dataZoom[0].start, dataZoom[0].end];
  };
  const shown = await render(view(600, 'one'));
  await expect.poll(() => charts.length).toBe(1);
  // The toggle is first stored in the kept view, then the option is drawn again with the new
  // hidden set, which is why the text reads Факт as well.
  charts[0]?.dispatchAction({ type: 'legendToggleSelect', name: 'Факт' });
  charts[0]?.dispatchAction({ type: 'dataZoom', start: 20, end: 60 });
  expect(seen()).toEqual([false, 'Факт', 20, 60]);

  // Another width redraws the same instance. Its option is replaced whole, so the selection and
  // zoom have to be put back.
  await shown.rerender(view(400, 'one'));
  await expect.poll(() => charts[0]?.getWidth()).toBe(400);
  expect(seen()).toEqual([false, 'Факт', 20, 60]);

  await emulateMedia({ 'prefers-color-scheme': 'dark' });
  // Another scheme disposes of the chart and makes a second one, which takes over the kept view
  // because the key is still the same.
  await expect.poll(() => charts.length).toBe(2);
  await expect.poll(seen).toEqual([false, 'Факт', 20, 60]);

  // A new version comes with a new way to draw it.
  await shown.rerender(
    <div style={{ width: 400 }}>
      <EChart
        id="a"
        label="План и факт"
        className="ch"
        draw={(context) => draw(context)}
        onReady={(chart) => charts.push(chart)}
        viewKey="two"
      />
    </div>,
  );
  // The new key drops the kept view: the series is shown, no name is hidden and the zoom spans the
  // whole axis.
  await expect.poll(seen).toEqual([true, '', 0, 100]);
});

test('a chart that cannot be drawn says so, and a hidden one is drawn once it is shown', async () => {
  // Keeps the expected error out of the output and records it for the check below.
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  const broken = () => {
    throw new Error('no such column');
  };
  const view = (display: string) => (
    <>
      <EChart id="broken" label="Сломанный" className="ch" draw={broken} />
      <div style={{ display }}>
        <EChart id="whole" label="Целый" className="ch" draw={draw} />
      </div>
    </>
  );
  const shown = await render(view('none'));
  const whole = shown.container.querySelector('[data-chart="whole"]');
  await expect.element(shown.getByText('Не удалось нарисовать график')).toBeVisible();
  expect(shown.container.querySelector('[data-chart="broken"]')).not.toBeVisible();
  expect(told).toHaveBeenCalledWith('Artifact chart "broken" failed to render', expect.any(Error));
  // Under display: none the width is 0, so nothing is drawn until the resize observer reports a
  // real one.
  expect(whole).not.toHaveAttribute('data-drawn');

  await shown.rerender(view('block'));
  await expect.poll(() => whole?.hasAttribute('data-drawn')).toBe(true);
  told.mockRestore();
});
