/** How long a row waits before it is offered again, in seconds, by how often it was taken for sending. */
export type HoldSeries = readonly [first: number, ...later: number[]];

/** The last wait holds for every higher count. */
export function holdSeconds(series: HoldSeries, retryCount: unknown): number {
  const count = Math.max(0, Math.floor(Number(retryCount)) || 0);
  return series[Math.min(count, series.length - 1)] ?? series[0];
}

/** The same as an SQL expression over a `sync_queue` row. */
export function holdSecondsSql(series: HoldSeries): string {
  const steps = series.slice(1, -1).map((seconds, index) => `WHEN retry_count <= ${index + 1} THEN ${seconds}`);
  return `(CASE WHEN COALESCE(retry_count, 0) <= 0 THEN ${series[0]} ${steps.join(' ')} ELSE ${series.at(-1)} END)`;
}
