const SERVER_ONLY_TABLES: readonly string[] = ['sale_events', 'sale_fulfillment'];

/** Tables that the server names in its change feed and contract but that no device keeps. */
export function isServerOnlySyncTable(table: string): boolean {
  return SERVER_ONLY_TABLES.includes(table.trim());
}
