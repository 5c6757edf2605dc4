import type { NameStyle } from '@/lib/intake/name-styles';
import type { BulkProductRow } from '@/lib/intake/row';
import type { WizardState } from '@/lib/intake/wizard';

/** A list that was added to a draft. */
export interface FileImportRecord {
  /** Of the file's text. */
  hash: string;
  name: string;
  at: number;
  added: number;
  updated: number;
  skipped: number;
}

export interface IntakeDraftState {
  rows: BulkProductRow[];
  nameStyle: NameStyle;
  /** The row that the camera is filling. */
  captureRowId: string | null;
  /** The newest first: only so many are kept. */
  imports: FileImportRecord[];
  /** Rows that left the draft after they were sent or imported, the newest first. */
  imported: BulkProductRow[];
  wizard: WizardState;
}
