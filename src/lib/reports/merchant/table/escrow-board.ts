/*
 * Gives the escrow board its words and its columns: `cells.ts` calls the two functions for the
 * board's keys, and `columns.ts` takes the list. The import is of a type alone, so the two modules
 * don't load each other in a circle.
 */
import type { ReportColumn } from './columns';

const STATUS_LABELS = new Map([
  ['held_in_escrow', 'Ready'],
  ['release_queued', 'Queued to pay'],
  ['released', 'Paid out'],
  ['release_failed', 'Failed'],
  ['held_manual', 'On hold'],
  ['disputed', 'Disputed'],
]);

type Row = Readonly<Record<string, unknown>>;

export function escrowBoardStatusLabel({ escrow_status }: Row): string {
  const status = String(escrow_status ?? '');
  // A status without a label reads as its own words: "awaiting_buyer_confirmation" becomes
  // "awaiting buyer confirmation".
  return STATUS_LABELS.get(status) ?? status.replaceAll('_', ' ');
}

/**
 * A dispute's reason goes before that of a hold.
 */
export const escrowBoardReason = ({ dispute_reason, hold_reason }: Row): string =>
  String(dispute_reason || hold_reason || '');

export const ESCROW_BOARD_COLUMNS: readonly ReportColumn[] = [
  { key: 'store_name', label: 'Outlet', width: 160 },
  { key: 'date', label: 'Date', width: 100 },
  { key: 'channel', label: 'Channel', width: 100 },
  { key: 'board_status', label: 'Status', width: 120 },
  { key: 'board_reason', label: 'Reason', width: 200 },
  { key: 'board_amount', label: 'Amount', width: 120 },
];
