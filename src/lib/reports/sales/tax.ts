/*
 * Adds up tax by component over sales and refunds, and gives a row per code with what was
 * collected, credited and left. The closures of `createTaxTally` share one map of rows: `collect`
 * and `credit` add to it in whatever order they are called, and `rows` works out the net from what
 * is there so far. `parseBreakdown` first brings the stored breakdown of a sale or refund into one
 * shape.
 */
import { payableCents } from '@/lib/money';
import { sumCents } from '@/lib/sales/cents';
import { type TaxedRow, unpaidTaxCentsOf } from '@/lib/sales/unpaid-goods';
import { proportionalReturnTax } from '@/lib/tax/components';
import { readRecord } from '@/lib/values/server-row';

const STANDARD_NAMES = new Map([
  ['VAT', 'VAT'],
  ['NHIL', 'NHIL'],
  ['GETFUND', 'GETFund'],
]);

export interface TaxComponent {
  code: string;
  name: string;
  cents: number;
}

export interface TaxRow {
  code: string;
  name: string;
  collectedCents: number;
  creditedCents: number;
  netCents: number;
}

export interface TaxedSale extends TaxedRow {
  tax_cents: number | null;
  tax_breakdown: unknown;
}

export interface TaxedRefund {
  refund_cents: number | null;
  /** Inside that, as some of the goods may be untaxed. Null where only the refund is known. */
  refund_tax_cents: number | null;
  /** Of the sale that the goods came from. */
  total_cents: number | null;
  tax_breakdown: unknown;
}

export function parseBreakdown(value: unknown): TaxComponent[] {
  const components = readRecord(value)?.components;
  if (!Array.isArray(components)) return [];
  return components.map((entry: unknown) => {
    const component = readRecord(entry) ?? {};
    const written = String(component.code ?? '').toUpperCase();
    // Both spellings have to meet under one code, or the tally would keep two rows for them.
    const code = written === 'GET_FUND' ? 'GETFUND' : written;
    return {
      code,
      name: STANDARD_NAMES.get(code) ?? String(component.name || code),
      cents: Number(component.cents) || 0,
    };
  });
}

/** Sales keep their tax to the hundredth, which francs don't have. */
export function taxesInMoneyThereIs(rows: readonly TaxRow[], currencyCode: string | null | undefined): TaxRow[] {
  return rows.map((row) => {
    const collectedCents = payableCents(row.collectedCents, currencyCode);
    const creditedCents = payableCents(row.creditedCents, currencyCode);
    // The net comes from the two converted figures and isn't converted itself, so that the row
    // still subtracts exactly.
    return { ...row, collectedCents, creditedCents, netCents: collectedCents - creditedCents };
  });
}

/** Takes sales and refunds one by one, so that a year of them needn't be held. */
export function createTaxTally() {
  const byCode = new Map<string, TaxRow>();
  // Finds or makes the row and returns the very object that the map holds, so that callers can add
  // to it in place. The first component of a code sets its name.
  const rowOf = (component: Omit<TaxComponent, 'cents'>) => {
    const code = component.code || 'TAX';
    const row = byCode.get(code) ?? {
      code,
      name: component.name || 'Tax',
      collectedCents: 0,
      creditedCents: 0,
      netCents: 0,
    };
    byCode.set(code, row);
    return row;
  };
  // Gives the standard codes a row before the first sale, so that they are listed at zero too.
  for (const [code, name] of STANDARD_NAMES) rowOf({ code, name });
  return {
    collect(sale: TaxedSale): void {
      const { tax_cents, tax_breakdown } = sale;
      const components = parseBreakdown(tax_breakdown);
      // Without a breakdown the sale's whole tax becomes one component, and `rowOf` files its
      // empty code under `TAX`.
      if (components.length === 0) components.push({ code: '', name: '', cents: Math.max(0, tax_cents ?? 0) });
      for (const component of components) if (component.cents !== 0) rowOf(component).collectedCents += component.cents;
      const taxCents = sumCents(components, ({ cents }) => cents);
      const unpaid = proportionalReturnTax(components, taxCents, unpaidTaxCentsOf(sale), taxCents);
      for (const component of unpaid.components) rowOf(component).creditedCents += component.cents;
    },
    credit({ refund_cents, refund_tax_cents, total_cents, tax_breakdown }: TaxedRefund): void {
      const components = parseBreakdown(tax_breakdown);
      const taxCents = sumCents(components, ({ cents }) => cents);
      // A part and its whole. Refund tax of 50 on a sale's tax of 200 is a quarter; where that tax
      // isn't known, a refund of 300 on a total of 1200 is a quarter as well.
      const share =
        refund_tax_cents === null
          ? ([Math.abs(refund_cents ?? 0), total_cents ?? 0] as const)
          : ([Math.abs(refund_tax_cents), taxCents] as const);
      for (const component of proportionalReturnTax(components, taxCents, ...share).components)
        rowOf(component).creditedCents += component.cents;
    },
    rows: (): TaxRow[] =>
      [...byCode.values()]
        .filter((row) => STANDARD_NAMES.has(row.code) || row.collectedCents !== 0 || row.creditedCents !== 0)
        .map((row) => ({ ...row, netCents: row.collectedCents - row.creditedCents }))
        .sort((a, b) => a.code.localeCompare(b.code)),
  };
}
