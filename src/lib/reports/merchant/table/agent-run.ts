/*
 * Turns one visit of a rep's day into the short texts that a list shows: its times and stay, its
 * result, and how its money splits. Each formatter reads a RunStop alone, and those that show
 * money take the caller's own formatter for cents, so no currency is fixed here.
 */
import { formatClockRange, formatDwellSeconds } from '@/lib/field/visit-map';

/** One visit of a rep's day, as the server tells it. */
export interface RunStop {
  id: string;
  sequence: number;
  agent_id: string;
  agent_name: string;
  customer_name: string;
  business_date: string;
  arrived_at: string;
  departed_at: string;
  dwell_seconds: number | null;
  has_gps: boolean;
  productive: boolean;
  unproductive_reason_label: string | null;
  van_sale_cents: number;
  collected_cents: number;
  booked_cents: number;
  /** Of the three, what was paid towards an order of the same visit once. */
  brought_cents?: number;
}

export type RunSummary = Partial<
  Record<
    'visit_count' | 'strike_rate' | 'avg_dwell_seconds' | 'van_sale_cents' | 'collected_cents' | 'booked_cents',
    number | null
  >
>;

type Money = (cents: number) => string;

export const runStopTimes = (stop: RunStop): string =>
  [formatClockRange(stop.arrived_at, stop.departed_at), formatDwellSeconds(stop.dwell_seconds)].join(' · ');

export const runStopMeta = (stop: RunStop): string => `${runStopTimes(stop)}${stop.has_gps ? '' : ' · No GPS'}`;

/**
 * A sent brought_cents wins, even when it is 0. Without it the three amounts are added: 500, 200
 * and 300 give 1000 cents. An empty reason reads "No sale", as a null one does.
 */
export const runStopResult = (stop: RunStop, money: Money): string =>
  stop.productive
    ? money(stop.brought_cents ?? stop.van_sale_cents + stop.collected_cents + stop.booked_cents)
    : stop.unproductive_reason_label || 'No sale';

export const runStopMoney = (stop: RunStop, money: Money): string =>
  `Van ${money(stop.van_sale_cents)} · Cash collected ${money(stop.collected_cents)} · Booked ${money(stop.booked_cents)}`;
