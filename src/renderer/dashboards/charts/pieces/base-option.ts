import type { DrawingContext } from '../chart-context.ts';

/** In pixels: of smaller marks, nothing would be left between their borders. */
export const LEAST_BORDERED = 4;

/** Of charts whose values stand upright. */
export const LINE_HEIGHT = 280;
export const MAX_CHART_HEIGHT = 720;
/** Of a chart without a legend. */
export const PLOT_TOP = 22;

export const tooltipLook = ({ theme }: Pick<DrawingContext, 'theme'>) => ({
  confine: true,
  backgroundColor: theme.popover,
  borderColor: theme.border,
  textStyle: { color: theme.text, fontFamily: theme.font, fontSize: 12 },
});

/** What all charts begin with. */
export function baseOption(context: Pick<DrawingContext, 'theme' | 'animate'>) {
  const { theme, animate } = context;
  return {
    animation: animate,
    animationDuration: 450,
    animationDurationUpdate: 300,
    backgroundColor: 'transparent',
    textStyle: { fontFamily: theme.font, color: theme.text, fontSize: 12 },
    tooltip: {
      ...tooltipLook(context),
      borderWidth: 1,
      padding: [8, 10],
      axisPointer: { type: 'shadow', shadowStyle: { color: theme.hover } },
      extraCssText: 'border-radius:10px;box-shadow:0 8px 24px rgba(0,0,0,.14);max-width:280px;white-space:normal;',
    },
    grid: { left: 4, right: 16, top: PLOT_TOP, bottom: 4, outerBoundsMode: 'same', outerBoundsContain: 'axisLabel' },
  };
}
