/*
 * Turns the visits of a day into pins for a map and into short texts for times and durations.
 * `buildAgentMapPins` takes each visit's first complete position, then adds its clock times, its
 * length in minutes and the colour its rep has in the caller's map. Unusable values become null, a
 * dash or an empty text along the way, so one incomplete visit doesn't stop the rest from being
 * drawn. All functions work from their arguments alone.
 */
import { clockTime } from '@/lib/dates/clock-time';
import { parseStoreInstant, storeInstantMillis } from '@/lib/dates/store-instant';
import type { MapPosition } from '@/lib/location/map-view';

// How the visits of a day are drawn and told: their place, their rep's colour, how long they took.

export const FIELD_AGENT_COLORS = ['#2563EB', '#0D9488', '#C2410C', '#7C3AED', '#DB2777', '#0891B2'] as const;

/** Readable on each of them. */
export const ON_AGENT_COLOR = '#FFFFFF';

/**
 * Colours repeat after the sixth, so index 6 gets the first one again. The fallback covers an
 * index that finds no entry, such as -1.
 */
export const fieldAgentColor = (index: number): string =>
  FIELD_AGENT_COLORS[index % FIELD_AGENT_COLORS.length] ?? FIELD_AGENT_COLORS[0];

type Coordinate = number | string | null;

export interface MappedVisit {
  id: string;
  agent_user_id?: string | null;
  customer_name?: string | null;
  started_at?: string | null;
  ended_at?: string | null;
  start_latitude?: Coordinate;
  start_longitude?: Coordinate;
  end_latitude?: Coordinate;
  end_longitude?: Coordinate;
  lat?: Coordinate;
  lng?: Coordinate;
  sale_total_cents?: number | null;
}

export interface AgentMapPin extends MapPosition {
  id: string;
  agentId: string;
  /** Place in the list of visits, from 1. */
  sequence: number;
  customerName: string;
  arrivedAt: string;
  departedAt: string;
  durationMinutes: number;
  revenueCents: number;
  color: string;
  selected: boolean;
}

/**
 * `Number` makes 0 of null and of a blank text, which would put a visit without a place at
 * latitude or longitude 0. Those cases are turned into NaN first.
 */
const degrees = (value: Coordinate | undefined): number =>
  value === null || value === undefined || String(value).trim() === '' ? Number.NaN : Number(value);

export function visitMapCoords(visit: Omit<MappedVisit, 'id'>): MapPosition | null {
  const pairs = [
    [visit.start_latitude, visit.start_longitude],
    [visit.end_latitude, visit.end_longitude],
    [visit.lat, visit.lng],
  ];
  // A pair counts only when both halves are numbers, so a start latitude is never joined to an end
  // longitude. The order is start, end, then the general position.
  for (const [latitude, longitude] of pairs) {
    const [lat, lng] = [degrees(latitude), degrees(longitude)];
    if (Number.isFinite(lat) && Number.isFinite(lng)) return { lat, lng };
  }
  return null;
}

/** Null while the visit goes on, and where its times can't be right. */
export function visitDwellSeconds({
  started_at,
  ended_at,
}: Pick<MappedVisit, 'started_at' | 'ended_at'>): number | null {
  const seconds = (storeInstantMillis(ended_at) - storeInstantMillis(started_at)) / 1000;
  // The comparison is false for NaN as well as for a negative length, so both give null, while a
  // visit of no length gives 0.
  return seconds >= 0 ? Math.round(seconds) : null;
}

export function formatDwellSeconds(seconds: number | null | undefined): string {
  if (seconds === null || seconds === undefined || !Number.isFinite(seconds)) return '—';
  // Rounding to whole minutes comes before the split into hours: 3599 seconds become 60 minutes
  // and read "1h", never "60m".
  const total = Math.max(0, Math.round(seconds / 60));
  const [hours, minutes] = [Math.floor(total / 60), total % 60];
  if (hours === 0) return `${minutes}m`;
  return minutes === 0 ? `${hours}h` : `${hours}h ${minutes}m`;
}

/**
 * Blank times drop out before the join, so a visit still going on shows its start alone, without a
 * trailing dash.
 */
export const formatClockRange = (from?: string | null, to?: string | null): string =>
  [from, to].flatMap((time) => time?.trim() || []).join('–') || '—';

/** As the device's clock has it, or nothing. */
export const visitClock = (time: string | null | undefined): string => {
  const at = parseStoreInstant(time);
  return at ? clockTime(at) : '';
};

/** A visit without a place has no pin, and the others keep their numbers. */
export function buildAgentMapPins(
  visits: readonly MappedVisit[],
  { colors, selectedId }: { colors: ReadonlyMap<string, string>; selectedId?: string | null },
): AgentMapPin[] {
  return visits.flatMap((visit, index) => {
    const position = visitMapCoords(visit);
    if (!position) return [];
    const agentId = visit.agent_user_id ?? '';
    // A visit whose length is unknown gets 0 minutes here, so a pin alone can't tell it from a
    // very short one. A rep missing from `colors` gets the first colour.
    return {
      ...position,
      id: visit.id,
      agentId,
      sequence: index + 1,
      customerName: visit.customer_name || 'Customer',
      arrivedAt: visitClock(visit.started_at),
      departedAt: visitClock(visit.ended_at),
      durationMinutes: Math.round((visitDwellSeconds(visit) ?? 0) / 60),
      revenueCents: visit.sale_total_cents ?? 0,
      color: colors.get(agentId) ?? FIELD_AGENT_COLORS[0],
      selected: visit.id === selectedId,
    };
  });
}
