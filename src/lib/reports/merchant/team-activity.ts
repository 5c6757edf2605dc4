// What a day's work of the staff may give reason to ask about.

export const TEAM_ACTIVITY_REPORT_ID = 'team_activity';

const FLAG_LABELS = new Map([
  ['cash_short', 'Cash missing'],
  ['many_voids', 'Many voided sales'],
  ['many_returns', 'Many returns'],
  ['no_sale_visits', 'Visits without a sale'],
  ['open_day', 'Day not ended'],
]);

export const teamActivityFlagLabel = (flag: string): string => FLAG_LABELS.get(flag) ?? flag.replaceAll('_', ' ');

export interface PersonActivity {
  saleCount: number;
  returnCount: number;
  voidCount: number;
  visitCount: number;
  productiveCount: number;
  /** What counts of the drawer were missing, 0 when nothing was. */
  shortCents: number;
  /** The person forgot to end a day. */
  hasOpenDay: boolean;
}

const MANY = 3;

export function teamActivityFlags(person: PersonActivity): string[] {
  const tenth = person.saleCount / 10;
  const flags: [flag: string, isRaised: boolean][] = [
    ['cash_short', person.shortCents > 0],
    ['many_voids', person.voidCount >= MANY && person.voidCount > tenth],
    ['many_returns', person.returnCount >= MANY && person.returnCount > tenth],
    ['no_sale_visits', person.visitCount >= MANY && person.productiveCount * 2 < person.visitCount],
    ['open_day', person.hasOpenDay],
  ];
  return flags.filter(([, isRaised]) => isRaised).map(([flag]) => flag);
}
