/*
 * Draws the chart that a spec describes, or returns a ready-made element as it is. Pie and treemap
 * get only their size from here; the other kinds also get a selected point and a press handler.
 */
import { type ReactElement, useState } from 'react';
import { BarChart, PieChart, StackedMixChart, TimeSeriesChart, TreemapChart } from '@/components/charts';
import { stackedChartHeight } from './layout';
import type { ChartSpec } from './props';

interface FrameChartProps {
  chart: ChartSpec | ReactElement;
  stacked: boolean;
  /** For a chart that doesn't answer a press itself. */
  onPointPress(index: number): void;
}

export function FrameChart({ chart, stacked, onPointPress }: FrameChartProps) {
  const [pressed, setPressed] = useState<number | null>(null);
  // A React element has no kind field, which tells it from a spec.
  if (!('kind' in chart)) return chart;
  if (chart.kind === 'pie' || chart.kind === 'treemap') {
    const size = stacked ? { height: stackedChartHeight(chart.kind, chart.height) } : null;
    return chart.kind === 'pie' ? (
      <PieChart {...chart} {...size} fill={!stacked} />
    ) : (
      <TreemapChart {...chart} {...size} />
    );
  }
  // Spread after the spec, so these win over its fields. A selectedIndex of 0 in the spec still
  // counts, since ?? passes over only null and undefined.
  const own = {
    fill: !stacked,
    height: stacked ? stackedChartHeight('cartesian') : undefined,
    selectedIndex: chart.selectedIndex ?? pressed,
    // The spec's own handler replaces the general one, but the pressed index is remembered either
    // way.
    onPointPress(index: number) {
      setPressed(index);
      (chart.onPointPress ?? onPointPress)(index);
    },
  };
  if (chart.kind === 'stacked_mix') return <StackedMixChart {...chart} {...own} />;
  return chart.kind === 'bar' ? <BarChart {...chart} {...own} /> : <TimeSeriesChart {...chart} {...own} />;
}
