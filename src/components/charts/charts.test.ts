/*
 * Checks the arithmetic behind the charts without rendering any of them: density, ring sizes, axis
 * ticks, stacking, treemap, pie shares and colours. The expected values are written out, so a
 * change to a threshold or to rounding shows up here first.
 */
import { describe, expect, it } from 'vitest';
import { accentGradient, chartColorAt, getReportAccent, withAlpha } from '@/theme/report-colors';
import { createChartLayout, formatChartTick, stackedBarSegments, yTicks } from './geometry';
import { squarifyTreemap } from './part-geometry';
import { buildPieCells } from './pie-cells';
import { fitDonutCenter, resolveReportChartDensity } from './sizing';

/**
 * The id is the position in the list, which lets a test find the value behind a returned tile.
 */
const sharesOf = (...values: number[]) => values.map((value, at) => ({ id: `${at}`, label: `${at}`, value }));

describe('charts', () => {
  // The first two rows hold the edge between compact and comfortable at 100,000 cents. Nine
  // positions are spacious even with tiny values, and a count reaches that at 80.
  it.each([
    [3, 99_999, 'cents', 'compact'],
    [3, 100_000, 'cents', 'comfortable'],
    [3, 500_000, 'cents', 'spacious'],
    [9, 10, 'cents', 'spacious'],
    [2, 80, 'count', 'spacious'],
  ] as const)('%i positions up to %i %s are %s', (seriesCount, maxValue, unit, density) => {
    expect(resolveReportChartDensity({ seriesCount, maxValue, unit })).toBe(density);
  });

  // A longer value gets a smaller font, and only the listed fields are compared.
  it.each([
    [248, 'comfortable', '₵1,234.56', { innerRadius: 72.5, valueFontSize: 20, pad: 8 }],
    [220, 'compact', '₵123,456.00', { innerRadius: 70, valueFontSize: 16, pad: 6 }],
    [220, 'compact', '₵12,345,678.90', { innerRadius: 70.4, valueFontSize: 14, pad: 6 }],
  ] as const)('a ring of %i, %s, makes room for %s', (plotSize, density, centerValue, fit) => {
    expect(fitDonutCenter({ plotSize, density, centerTitle: 'Total', centerValue })).toMatchObject(fit);
  });

  // Up to 230 a step must be at least 46, which rounds up to 50. The ticks are then 0 to 200
  // cents, and the last one lies below the maximum.
  it.each([
    [3, 'count', '0 1 2 3'],
    [230, 'cents', '0 0.5 1 1.5 2'],
    [171_000, 'cents', '0 500 1K 1.5K'],
  ] as const)('the axis up to %i %s reads %s', (most, unit, labels) => {
    expect(
      yTicks(most)
        .map((tick) => formatChartTick(tick, unit))
        .join(' '),
    ).toBe(labels);
  });

  it('stacks segments from the baseline, and none for what is below zero', () => {
    // Without vertical padding a graph of 100 and a total of 100 make one unit one point.
    const layout = createChartLayout({ width: 100, height: 100, padding: { top: 0, bottom: 0 } });
    const stack = stackedBarSegments({ segments: sharesOf(25, -10, 50), index: 0, count: 1, maxTotal: 100, layout });
    expect(stack.map(({ y, height }) => `${y}+${height}`)).toEqual(['75+25', '75+0', '25+50']);
  });

  it('tiles a box in proportion to the values', () => {
    const values = [1, 6, 0, 4, 6, -3, 3, 2, 2];
    // The positive values add up to 24 and the box has 2400 square points, so each unit gets 100.
    // The 0 and the -3 get no tile, which leaves seven.
    const tiles = squarifyTreemap(sharesOf(...values), 60, 40);
    expect(tiles).toHaveLength(7);
    for (const { id, x, y, width, height } of tiles) {
      expect(width * height).toBeCloseTo(100 * Number(values[Number(id)]));
      expect(Math.max(x + width - 60, y + height - 40)).toBeLessThan(1e-6);
      expect(Math.max(width / height, height / width)).toBeLessThan(3);
    }
  });

  it('gives no share to what is below zero, but writes it as it is', () => {
    // The whole is 8, as -100 counts for nothing. 87.5% and 12.5% both round up, so the shares
    // shown may add up to 101%.
    const cells = buildPieCells(sharesOf(7, 1, -100), String, 'light');
    expect(cells.map((cell) => `${cell.formattedValue} ${cell.shareLabel}`)).toEqual(['7 88%', '1 13%', '-100 0%']);
  });

  it('finds and mixes colours', () => {
    expect([chartColorAt(12, 'dark'), chartColorAt(-1, 'light')]).toEqual(['#2DD4BF', '#65A30D']);
    expect([getReportAccent('low_stock', 'inventory', 'dark'), getReportAccent('x', 'y', 'light')]).toEqual([
      '#F87171',
      '#7C3AED',
    ]);
    // Spaces and a missing # are accepted, while a three-digit colour comes back unchanged.
    expect([withAlpha(' 7c3aed ', 0.5), withAlpha('#FFF', 0.5)]).toEqual(['rgba(124, 58, 237, 0.5)', '#FFF']);
    expect(accentGradient('#7C3AED')).toEqual(['#7C3AED', '#592aab']);
  });
});
