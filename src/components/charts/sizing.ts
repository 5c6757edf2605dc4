/*
 * Works out chart sizes before anything is drawn. The number of series and the largest value give
 * a density, which then selects the plot height and the smallest donut hole. Text widths are
 * estimated from the characters, and those estimates set the room left of the axis and the fit of
 * the text in a donut. The functions are pure, so a caller can run them on each render.
 */
import { FONT_SIZE } from '@/theme/type-scale';

export type ChartDensity = 'compact' | 'comfortable' | 'spacious';
/** Money in minor units, or plain counts. */
export type ChartUnit = 'cents' | 'count';

export const COMPACT_MONEY_CENTS = 100_000;
export const SPACIOUS_MONEY_CENTS = 500_000;
export const AXIS_FONT_SIZE = 10;

const CARTESIAN_HEIGHT = { compact: 168, comfortable: 200, spacious: 232 };
const PIE_HEIGHT = { compact: 220, comfortable: 248, spacious: 268 };
const LEAST_HOLE = { compact: 0.52, comfortable: 0.58, spacious: 0.64 };

export function resolveReportChartDensity(data: {
  seriesCount: number;
  maxValue: number;
  unit?: ChartUnit;
}): ChartDensity {
  const { seriesCount, maxValue, unit = 'cents' } = data;
  // Money is measured against the two exported limits, plain counts against 20 and 80.
  const [small, large] = unit === 'cents' ? [COMPACT_MONEY_CENTS, SPACIOUS_MONEY_CENTS] : [20, 80];
  // Compact needs few series and small values together, while either one alone can make it
  // spacious. Three series up to 99,999 cents are compact, at 100,000 they are comfortable, and
  // nine series are spacious whatever their values.
  if (seriesCount <= 3 && maxValue < small) return 'compact';
  return seriesCount >= 9 || maxValue >= large ? 'spacious' : 'comfortable';
}

export const reportCartesianPlotHeight = (density: ChartDensity) => CARTESIAN_HEIGHT[density];

export const reportPiePlotHeight = (density: ChartDensity) => PIE_HEIGHT[density];

// Signs as wide as a capital.
const shareOf = (character: string) => ('., :'.includes(character) ? 0.36 : '₵$€£'.includes(character) ? 0.9 : 0.64);

/** Text in a drawing can't be measured before it is drawn; this errs on the wide side. */
export function estimateLabelWidth(text: string, fontSize: number): number {
  if (fontSize <= 0) return 0;
  // Spreading the text counts whole code points, so a surrogate pair is one character. "abc" at
  // size 10 gives 3 × 0.64 × 10 × 1.18 = 22.66, rounded up to 23.
  return Math.ceil([...text].reduce((sum, character) => sum + shareOf(character), 0) * fontSize * 1.18);
}

export function chartAxisLeftPadding(
  ticks: readonly number[],
  unit: ChartUnit,
  formatTick: (value: number, unit: ChartUnit) => string,
  minimum = 45,
): number {
  // The widest tick decides, with 14 added for the gap: "10000" takes 38 + 14 = 52. The minimum
  // holds for short labels and for an empty list.
  return Math.max(minimum, ...ticks.map((tick) => estimateLabelWidth(formatTick(tick, unit), AXIS_FONT_SIZE) + 14));
}

interface DonutCenter {
  plotSize: number;
  density: ChartDensity;
  centerTitle?: string;
  centerValue?: string;
}

/** The hole widens for its text; where that isn't enough, the value is set smaller. */
export function fitDonutCenter({ plotSize, density, centerTitle = '', centerValue = '' }: DonutCenter) {
  const outerRadius = Math.max(0, plotSize) * (density === 'compact' ? 0.4 : 0.42);
  const titleFontSize = FONT_SIZE.sm;
  const tried = (valueFontSize: number) => {
    const pad = valueFontSize >= FONT_SIZE.lg ? 8 : 6;
    const text = Math.max(
      estimateLabelWidth(centerValue, valueFontSize),
      estimateLabelWidth(centerTitle, titleFontSize),
    );
    const needed = text + 2 * pad;
    // The cap of 80% keeps a ring visible. A compact plot of 220 has an outer radius of 88, so the
    // hole stays between 45.76 and 70.4; text 100 wide with a pad of 8 needs 58 and fits, text 130
    // wide needs 73 and does not.
    const innerRadius = Math.min(outerRadius * 0.8, Math.max(outerRadius * LEAST_HOLE[density], needed / 2));
    return {
      fits: 2 * innerRadius + 0.5 >= needed,
      fit: { outerRadius, innerRadius, valueFontSize, titleFontSize, pad },
    };
  };
  // The larger sizes are tried first. The smallest is taken even if its text does not fit, so
  // there is a result for any text.
  return ([FONT_SIZE.lg, FONT_SIZE.md].map(tried).find(({ fits }) => fits) ?? tried(FONT_SIZE.sm)).fit;
}
