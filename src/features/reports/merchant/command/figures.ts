/*
 * Turns the figures of the command report into tiles, without state and with the formats passed
 * in. commandKpis maps the totals and, where there is a comparison, the earlier ones.
 * commandLeaders looks through the outlets with highest and names the winners. Averages are
 * written with money unless another format is given.
 */
import type { KpiItem } from '@/components/charts';
import { formatCredit } from '@/lib/reports/merchant/labels';
import type { CommandData, OutletFigures } from '@/lib/reports/merchant/query';
import { countOf, formatCount } from '@/lib/text/count';
import type { ThemeMode } from '@/theme/palettes';
import { chartColorAt } from '@/theme/report-colors';

type Money = (cents: number) => string;

/** Nothing before there is an answer. */
export function commandKpis(data: CommandData | undefined, money: Money, mode: ThemeMode, average = money): KpiItem[] {
  // An answer without totals is treated like no answer at all.
  if (!data?.kpis) return [];
  const { kpis, comparison, pack_coverage } = data;
  // Tests for undefined and not for falsy, because an earlier 0 is a real figure and should be
  // shown. The format is that of the current value: 1200 visits become 'Prior 1,200'.
  const prior = (value: number | undefined, text: (value: number) => string) =>
    value === undefined ? undefined : `Prior ${text(value)}`;
  // Stays undefined without pack_coverage, and the tile then has no meta. With 3 included of 5 it
  // reads '3 of 5 outlets'.
  const credit = pack_coverage?.reports_credit_b2b;
  return [
    {
      key: 'net_merchandise',
      label: 'Net merchandise',
      labelLines: 2,
      value: money(kpis.net_merchandise_cents),
      icon: 'cash-outline',
      iconColor: chartColorAt(0, mode),
      meta: prior(comparison?.kpis?.net_merchandise_cents, money),
    },
    {
      key: 'visits',
      label: 'Visits',
      value: formatCount(kpis.visit_count),
      icon: 'people-outline',
      iconColor: chartColorAt(1, mode),
      meta: prior(comparison?.kpis?.visit_count, formatCount),
    },
    {
      key: 'basket',
      label: 'Basket',
      value: average(kpis.basket_cents),
      icon: 'basket-outline',
      iconColor: chartColorAt(3, mode),
      meta: prior(comparison?.kpis?.basket_cents, average),
    },
    {
      key: 'returns',
      label: 'Returns',
      value: money(kpis.returns_cents),
      icon: 'return-down-back-outline',
      iconColor: chartColorAt(4, mode),
    },
    {
      key: 'outstanding',
      label: 'Outstanding',
      value: formatCredit(kpis.outstanding, money),
      icon: 'card-outline',
      iconColor: chartColorAt(6, mode),
      meta: credit && `${credit.included} of ${credit.total} outlets`,
    },
  ];
}

/** Of equals the first wins. */
const highest = (outlets: readonly OutletFigures[], figure: (outlet: OutletFigures) => number) =>
  outlets.reduce<OutletFigures | undefined>(
    (best, outlet) => (best && figure(best) >= figure(outlet) ? best : outlet),
    undefined,
  );

/**
 * Needs an outlet with visits. 0 / 0 is NaN, which makes the >= in highest false and so pushes out
 * the best found so far, and 500 / 0 is Infinity, which would beat every real average.
 */
const averageVisit = (outlet: OutletFigures) => outlet.net_merchandise_cents / outlet.visit_count;

/** The outlets that stand out, as tiles: the name is the figure. */
export function commandLeaders(
  outlets: readonly OutletFigures[],
  money: Money,
  mode: ThemeMode,
  average = money,
): KpiItem[] {
  const sales = highest(outlets, (outlet) => outlet.net_merchandise_cents);
  const busiest = highest(outlets, (outlet) => outlet.visit_count);
  // With no outlets, highest finds nothing and there are no tiles.
  if (!sales || !busiest) return [];
  // Outlets without visits are left out before dividing. 1000 cents over 4 visits is 250 and 900
  // over 2 is 450, so the outlet that sold less can win here.
  const best = highest(
    outlets.filter((outlet) => outlet.visit_count > 0),
    averageVisit,
  );
  // The average is rounded to whole cents only for its text, while the comparison above used the
  // exact quotient. If no outlet had visits, the first two tiles still name one and the third says
  // so in words.
  return [
    {
      key: 'sales',
      label: 'Sales leader',
      value: sales.name,
      meta: money(sales.net_merchandise_cents),
      icon: 'trophy-outline',
      iconColor: chartColorAt(0, mode),
    },
    {
      key: 'visits',
      label: 'Busiest outlet',
      value: busiest.name,
      meta: countOf(busiest.visit_count, 'visit'),
      icon: 'people-outline',
      iconColor: chartColorAt(1, mode),
    },
    {
      key: 'average',
      label: 'Best average visit',
      value: best?.name ?? 'No activity',
      meta: best ? average(Math.round(averageVisit(best))) : 'No visits',
      icon: 'speedometer-outline',
      iconColor: chartColorAt(3, mode),
    },
  ];
}
