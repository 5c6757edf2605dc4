/*
 * Describes the data of a rep's home as one object of plain values, along with an empty instance
 * of it. Money is kept in cents, and null marks a value that is absent, as distinct from 0. The
 * sections are separate branches that can be filled independently: deriveTargets,
 * deriveFocusProducts and bucketMixSlices return the targets, focusProducts and salesMix branches.
 */
import type { NextStopBadge, NextStopSource } from './next-stop';
import type { VisitMetrics } from './visit';

// All that the home of a sales rep shows.

export interface FieldRouteStop {
  id: string;
  /** Null for a shop that isn't on this device. */
  customerId: string | null;
  sequence: number;
  name: string;
  placeHint: string | null;
  /** "HH:MM" */
  timeLabel: string | null;
  /** The next stop is "current" too. */
  status: 'done' | 'current' | 'upcoming';
  /** The rep is there now. */
  isVisiting: boolean;
  /** What was sold and what was handed over. Null without a visit today. */
  soldCents: number | null;
  /** Money for anything else. */
  collectedCents: number;
}

export interface NextStopShop {
  customerId: string;
  name: string;
  placeHint: string | null;
  /**
   * Latitude and longitude must both be finite numbers for isPin to accept the shop as a pin.
   */
  latitude: number | null;
  longitude: number | null;
  avgOrderCents: number | null;
  /** Above 0 the customer owes. */
  balanceCents: number;
  contactName: string | null;
  phone: string | null;
  lastVisitLabel: string | null;
  isVisitedToday: boolean;
  routeSequence: number | null;
  plannedTimeLabel: string | null;
  distanceMeters: number | null;
  badge: NextStopBadge | null;
}

export interface FieldTargetItem {
  id: string;
  label: string;
  /**
   * Tells how to read actual and goal, which share this unit.
   */
  unit: 'cents' | 'count' | 'percent';
  actual: number;
  goal: number;
}

export interface FocusProductItem {
  productId: string;
  name: string;
  metricType: 'revenue' | 'units';
  /** Cents for "revenue", base units for "units". */
  target: number;
  /**
   * deriveFocusProducts puts 0 here when it has no figure for the product.
   */
  actual: number;
  conversionFactor: number;
  uomName: string | null;
}

export interface SalesMixSlice {
  id: string;
  label: string;
  amountCents: number;
}

export interface FieldTopAccount {
  customerId: string;
  name: string;
  placeHint: string | null;
  /**
   * Searched along with name and placeHint by filterFieldHomeTopAccounts.
   */
  note: string | null;
  salesCents: number;
  status: 'delivering' | 'reorder';
}

/**
 * The type below is read off this list, so a new preset makes the compiler ask for an entry in
 * PRESET_WORDS and in EMPTY_TOP_ACCOUNTS_BY_PRESET, which are records over it.
 */
export const FIELD_DATE_PRESETS = ['all', 'today', 'thisWeek', 'thisMonth', 'lastMonth'] as const;
export type FieldDatePreset = (typeof FIELD_DATE_PRESETS)[number];

export interface FieldHomeModel {
  today: VisitMetrics;
  sparkline: {
    bars: { label: string; valueCents: number }[];
    todayIndex: number | null;
    priorDayCents: number | null;
  };
  route: { stops: FieldRouteStop[]; zoneName: string | null };
  nextStop: { mode: 'nearest' | 'carousel'; source: NextStopSource; shops: NextStopShop[] };
  /**
   * deriveTargets gives a monthLabel only along with items.
   */
  targets: { monthLabel: string | null; items: FieldTargetItem[] };
  focusProducts: { monthLabel: string | null; items: FocusProductItem[] };
  salesMix: { totalCents: number; slices: SalesMixSlice[] };
  topAccounts: FieldTopAccount[];
  topAccountsByPreset: Record<FieldDatePreset, FieldTopAccount[]>;
  /**
   * The type never[] admits just the empty array.
   */
  quickOrder: never[];
  fieldStock: { assigned: boolean; skuCount: number; unitCount: number };
}

/**
 * These arrays are shared by all who use the constant, also through EMPTY_FIELD_HOME, so copy them
 * before adding accounts; a push would show up in every empty home.
 */
export const EMPTY_TOP_ACCOUNTS_BY_PRESET: Record<FieldDatePreset, FieldTopAccount[]> = {
  all: [],
  today: [],
  thisWeek: [],
  thisMonth: [],
  lastMonth: [],
};

export const EMPTY_FIELD_HOME: FieldHomeModel = {
  today: {
    visitsToday: 0,
    productiveCount: 0,
    strikeRate: 0,
    moneyCents: 0,
    collectedCents: null,
    bookedCents: 0,
    avgDurationMinutes: null,
    activeCount: 0,
  },
  sparkline: { bars: [], todayIndex: null, priorDayCents: null },
  route: { stops: [], zoneName: null },
  nextStop: { mode: 'carousel', source: 'book', shops: [] },
  targets: { monthLabel: null, items: [] },
  focusProducts: { monthLabel: null, items: [] },
  salesMix: { totalCents: 0, slices: [] },
  topAccounts: [],
  topAccountsByPreset: EMPTY_TOP_ACCOUNTS_BY_PRESET,
  quickOrder: [],
  fieldStock: { assigned: false, skuCount: 0, unitCount: 0 },
};
