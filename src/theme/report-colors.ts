/*
 * Chooses colours for reports and charts by theme mode, and works out variants of a colour. A
 * report's accent is looked up by its id first, then by its domain, and an unknown domain ends at
 * 'sales', so a lookup always gives a colour. The helpers at the end split a hexadecimal colour
 * into channels and build washes, shades and readable text colours from them.
 */
import type { ThemeMode } from './palettes';

export interface DomainTokens {
  accent: string;
  /** A wash of the accent, for backgrounds. */
  soft: string;
  /**
   * Start and end colour. In the dark mode both ends are darker than in the light, though the
   * accent is lighter.
   */
  gradient: readonly [string, string];
}

type ByMode<Value> = Readonly<Record<ThemeMode, Value>>;

/** A report's colour tells its domain at a glance. */
const DOMAINS = {
  sales: {
    light: { accent: '#7C3AED', soft: 'rgba(124, 58, 237, 0.12)', gradient: ['#7C3AED', '#4F46E5'] },
    dark: { accent: '#A78BFA', soft: 'rgba(167, 139, 250, 0.18)', gradient: ['#7C3AED', '#4338CA'] },
  },
  inventory: {
    light: { accent: '#0D9488', soft: 'rgba(13, 148, 136, 0.12)', gradient: ['#0D9488', '#0891B2'] },
    dark: { accent: '#2DD4BF', soft: 'rgba(45, 212, 191, 0.16)', gradient: ['#0F766E', '#0E7490'] },
  },
  customers: {
    light: { accent: '#D97706', soft: 'rgba(217, 119, 6, 0.12)', gradient: ['#F59E0B', '#EA580C'] },
    dark: { accent: '#FBBF24', soft: 'rgba(251, 191, 36, 0.16)', gradient: ['#B45309', '#C2410C'] },
  },
  finance: {
    light: { accent: '#E11D48', soft: 'rgba(225, 29, 72, 0.10)', gradient: ['#E11D48', '#DB2777'] },
    dark: { accent: '#FB7185', soft: 'rgba(251, 113, 133, 0.16)', gradient: ['#BE123C', '#BE185D'] },
  },
  staff: {
    light: { accent: '#2563EB', soft: 'rgba(37, 99, 235, 0.12)', gradient: ['#2563EB', '#0891B2'] },
    dark: { accent: '#60A5FA', soft: 'rgba(96, 165, 250, 0.16)', gradient: ['#1D4ED8', '#0E7490'] },
  },
  fulfilment: {
    light: { accent: '#0284C7', soft: 'rgba(2, 132, 199, 0.12)', gradient: ['#0284C7', '#0369A1'] },
    dark: { accent: '#38BDF8', soft: 'rgba(56, 189, 248, 0.16)', gradient: ['#0369A1', '#075985'] },
  },
  channel: {
    light: { accent: '#059669', soft: 'rgba(5, 150, 105, 0.12)', gradient: ['#059669', '#0D9488'] },
    dark: { accent: '#34D399', soft: 'rgba(52, 211, 153, 0.16)', gradient: ['#047857', '#0F766E'] },
  },
} satisfies Record<string, ByMode<DomainTokens>>;

/**
 * `satisfies` checks the table but keeps its literal keys, so this is the union of the domain
 * names and grows with the table.
 */
type ReportDomain = keyof typeof DOMAINS;

/**
 * Keyed by plain strings: a report without an entry is no type error and takes its domain's
 * accent.
 */
const REPORT_ACCENTS: Readonly<Record<string, ByMode<string>>> = {
  till_day_close: { light: '#F59E0B', dark: '#FBBF24' },
  product_sales: { light: '#7C3AED', dark: '#A78BFA' },
  sales_history: { light: '#2563EB', dark: '#60A5FA' },
  stock_on_hand: { light: '#0D9488', dark: '#2DD4BF' },
  low_stock: { light: '#EF4444', dark: '#F87171' },
  stock_movements: { light: '#0891B2', dark: '#22D3EE' },
  tax_report: { light: '#E11D48', dark: '#FB7185' },
  fiscal_inbox: { light: '#BE123C', dark: '#FB7185' },
  payment_mix: { light: '#059669', dark: '#34D399' },
  debtors: { light: '#DB2777', dark: '#F472B6' },
  team_activity: { light: '#0369A1', dark: '#38BDF8' },
  sales_by_cashier: { light: '#4F46E5', dark: '#818CF8' },
  staff_cash_ups: { light: '#0F766E', dark: '#2DD4BF' },
  agent_visits: { light: '#2563EB', dark: '#60A5FA' },
  field_agent_run: { light: '#0D9488', dark: '#2DD4BF' },
  agent_no_sale_reasons: { light: '#C2410C', dark: '#FB923C' },
  field_target_attainment: { light: '#7C3AED', dark: '#A78BFA' },
  field_merchandising: { light: '#DB2777', dark: '#F472B6' },
  field_merchandising_gallery: { light: '#BE185D', dark: '#F9A8D4' },
  field_stock_count: { light: '#0F766E', dark: '#2DD4BF' },
  field_visit_collections: { light: '#15803D', dark: '#4ADE80' },
  top_customers: { light: '#D97706', dark: '#FBBF24' },
  category_sales: { light: '#7C3AED', dark: '#A78BFA' },
  sales_by_hour: { light: '#0891B2', dark: '#22D3EE' },
  returns_discounts: { light: '#E11D48', dark: '#FB7185' },
  slow_stock: { light: '#EA580C', dark: '#FB923C' },
  stock_received: { light: '#2563EB', dark: '#60A5FA' },
  stock_snapshot: { light: '#0F766E', dark: '#2DD4BF' },
  stock_valuation: { light: '#0D9488', dark: '#2DD4BF' },
};

/**
 * Both lists have the same hues in the same order, so a series keeps its hue when the mode
 * changes. Keep them equally long, or the places drift apart after the first round.
 */
const CHART_PALETTES: ByMode<readonly string[]> = {
  light: ['#7C3AED', '#2563EB', '#0D9488', '#16A34A', '#D97706', '#EA580C', '#E11D48', '#DB2777', '#0891B2', '#65A30D'],
  dark: ['#A78BFA', '#60A5FA', '#2DD4BF', '#4ADE80', '#FBBF24', '#FB923C', '#FB7185', '#F472B6', '#22D3EE', '#A3E635'],
};

/**
 * Looks at own keys only: with `in`, a name such as 'toString' would pass as a domain.
 */
const isReportDomain = (domain: string): domain is ReportDomain => Object.hasOwn(DOMAINS, domain);

export const getDomainTokens = (domain: string, mode: ThemeMode): DomainTokens =>
  DOMAINS[isReportDomain(domain) ? domain : 'sales'][mode];

export const getDomainColor = (domain: string, mode: ThemeMode) => getDomainTokens(domain, mode).accent;

export const getDomainGradient = (domain: string, mode: ThemeMode) => getDomainTokens(domain, mode).gradient;

/**
 * An unlisted report in 'finance' gets '#E11D48' in the light mode; in an unknown domain it gets
 * the sales accent, '#7C3AED'.
 */
export const getReportAccent = (reportId: string, domain: string, mode: ThemeMode): string =>
  REPORT_ACCENTS[reportId]?.[mode] ?? getDomainColor(domain, mode);

export const getChartPalette = (mode: ThemeMode) => CHART_PALETTES[mode];

/** Counted round and round through the palette. */
export function chartColorAt(index: number, mode: ThemeMode): string {
  const palette = CHART_PALETTES[mode];
  // With ten colours, index 12 gives place 2. A negative index counts from the end: -1 % 10 stays
  // -1, and `at` returns the last colour.
  return palette.at(index % palette.length) ?? getDomainColor('sales', mode);
}

/**
 * One list for both modes. All six are dark enough that `inkOn` answers white.
 */
export const CASHIER_TREEMAP_FILLS = ['#0F766E', '#1D4ED8', '#0369A1', '#4F46E5', '#0E7490', '#1E3A8A'];

/**
 * Takes six digits in either case, with or without '#', and ignores spaces around them: '#0D9488'
 * gives [13, 148, 136]. Short forms, eight digits and `rgba(...)` give null, which each caller
 * handles in its own way.
 */
function channelsOf(color: string): number[] | null {
  const match = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color.trim());
  return match ? match.slice(1).map((pair) => Number.parseInt(pair, 16)) : null;
}

/** A colour that isn't six hexadecimal digits stays as it is, here and in `shadeHex`. */
export function withAlpha(color: string, alpha: number): string {
  // '#0D9488' with 0.12 becomes 'rgba(13, 148, 136, 0.12)'. The alpha is passed on unchecked.
  const channels = channelsOf(color);
  return channels ? `rgba(${[...channels, alpha].join(', ')})` : color;
}

/**
 * A factor below 1 darkens, one above 1 lightens. '#0D9488' with 0.72 gives 9, 107 and 98, so
 * '#096b62'. Without the padding the 9 would be a single digit, and without the upper limit a
 * channel could need three; either would break the six-digit form.
 */
export function shadeHex(color: string, factor: number): string {
  const shaded = channelsOf(color)?.map((channel) => Math.min(255, Math.max(0, Math.round(channel * factor))));
  return shaded ? `#${shaded.map((channel) => channel.toString(16).padStart(2, '0')).join('')}` : color;
}

/**
 * For a colour that can't be parsed both ends are equal, so the gradient is flat.
 */
export const accentGradient = (color: string): readonly [string, string] => [color, shadeHex(color, 0.72)];

/**
 * Compared with a brightness from 0 for black to 1 for white. Raising it gives more fills white
 * text.
 */
const PALE_FROM = 0.32;

/** For text on a chart's colour: white, but dark on the pale ones of the dark mode. */
export function inkOn(fill: string): string {
  // The power of 2.2 roughly undoes the screen's gamma, so that the channels can be added as
  // light. A colour that can't be parsed counts as black and gets white text.
  const [red = 0, green = 0, blue = 0] = channelsOf(fill)?.map((channel) => (channel / 255) ** 2.2) ?? [];
  // Green weighs most because the eye is most sensitive to it. '#FBBF24' comes to about 0.59 and
  // gets dark text, '#7C3AED' to about 0.13 and gets white. The fill alone decides, not the mode.
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue >= PALE_FROM ? '#0B0F19' : '#FFFFFF';
}
