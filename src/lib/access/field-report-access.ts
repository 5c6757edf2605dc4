/*
 * Decides from a member's rights whether they see field reports for the whole store, for
 * themselves or not at all.
 */
import type { PermissionPredicate } from './field-ops-grants';

export interface FieldReportAccess {
  /** Every rep's work at the outlet. */
  storeWide: boolean;
  /** Only one's own. */
  ownOnly: boolean;
}

export function fieldReportAccess(can: PermissionPredicate): FieldReportAccess {
  const storeWide = can('reports', 'view_staff') || can('agents', 'manage');
  const isRep = can('agents', 'read') || can('visits', 'read') || can('visits', 'create');
  // Store-wide access rules out the other: "agents:manage" with "agents:read" gives storeWide true
  // and ownOnly false.
  return { storeWide, ownOnly: isRep && !storeWide };
}

export const canOpenStoreFieldReports = (can: PermissionPredicate): boolean => fieldReportAccess(can).storeWide;
export const canOpenOwnFieldReports = (can: PermissionPredicate): boolean => fieldReportAccess(can).ownOnly;
