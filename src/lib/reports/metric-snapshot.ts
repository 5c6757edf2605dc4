import { MONTHS } from '@/lib/dates/date-only';
import { businessDateInTimezone, resolveStoreTimezone, storeWallClock } from '@/lib/dates/store-timezone';
import {
  listReportMetricIds,
  REPORT_METRIC_DEFINITIONS,
  REPORT_METRIC_DICTIONARY_VERSION,
  type ReportMetricId,
} from './metric-dictionary';

type Instant = Date | string | number | null;

/** Figures, with the moment and the business day that they stand for. */
export interface MetricSnapshot {
  dictionaryVersion: number;
  asOf: string;
  timezone: string;
  businessDate: string;
  values: Partial<Record<ReportMetricId, number>>;
  includedOutletIds?: readonly string[];
  lastSyncByOutlet?: Readonly<Record<string, string | null>>;
}

type SnapshotInput = { asOf?: Instant; timezone?: string | null } & Partial<
  Pick<MetricSnapshot, 'values' | 'includedOutletIds' | 'lastSyncByOutlet'>
>;

function readInstant(value?: Instant): Date | null {
  const instant = new Date(value ?? Number.NaN);
  return Number.isNaN(instant.getTime()) ? null : instant;
}

export function buildMetricSnapshot({ asOf, timezone, values = {}, ...outlets }: SnapshotInput = {}): MetricSnapshot {
  const instant = readInstant(asOf) ?? new Date();
  return {
    dictionaryVersion: REPORT_METRIC_DICTIONARY_VERSION,
    asOf: instant.toISOString(),
    timezone: resolveStoreTimezone(timezone),
    businessDate: businessDateInTimezone(instant, timezone),
    values,
    ...outlets,
  };
}

export const metricCsvRow = ({ values }: MetricSnapshot, ids: readonly ReportMetricId[]) =>
  ids.map((id) => values[id] ?? '');

export const metricCsvProvenance = ({ dictionaryVersion, asOf, timezone, businessDate, values }: MetricSnapshot) => [
  `metric_dictionary_v${dictionaryVersion}`,
  `as_of=${asOf}`,
  `timezone=${timezone}`,
  `business_date=${businessDate}`,
  ...listReportMetricIds().flatMap((id) =>
    values[id] === undefined ? [] : [`${REPORT_METRIC_DEFINITIONS[id].csvHeader}=${values[id]}`],
  ),
];

/** "As of 05 Mar 2024, 14:07 Africa/Accra". */
export function formatFreshnessStamp({ asOf, timezone }: { asOf?: Instant; timezone: string }): string {
  const instant = readInstant(asOf);
  if (!instant) return `As of unknown (${timezone})`;
  const { ymd, hour, minute } = storeWallClock(instant, timezone);
  const [year, month, day] = ymd.split('-');
  const time = [hour, minute].map((part) => String(part).padStart(2, '0')).join(':');
  return `As of ${day} ${MONTHS[Number(month) - 1]} ${year}, ${time} ${timezone}`;
}
