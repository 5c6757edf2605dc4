import type { CatalogCheck } from '@/lib/intake/catalog-check';
import type { RunProgress } from '@/lib/intake/import-results';
import type { IntakeUpload } from '@/lib/intake/landing';
import type { NameStyle } from '@/lib/intake/name-styles';
import type { BulkCsvSniff } from '@/lib/intake/product-list';
import type { BulkProductRow } from '@/lib/intake/row';
import type { AmountUnits, PackUnit } from '@/lib/intake/row-packaging';
import type { IntakeProfile } from '@/lib/intake/row-problems';
import { PAGE_SIZE, type SheetFilter } from '@/lib/intake/sheet';
import type { UnitFlagsCapability } from '@/lib/intake/unit-review';

// What the workbench knows besides the draft. It isn't stored.

/** A list that waits until its columns are matched. */
export interface IntakeCsvSelection extends IntakeUpload {
  sniff: BulkCsvSniff;
  /** Given to all names of the draft once the list is added. */
  nameStyle?: NameStyle;
}

export type RowField = 'name' | 'packaging' | 'cost' | 'price' | 'stockQty' | 'sku' | 'barcode';

/** What the person may do; it can change while the workbench is open. */
export interface IntakeRights {
  canAdjustStock: boolean;
  canReadMedia: boolean;
  canUploadMedia: boolean;
  canManageBusinessProfile: boolean;
}

export interface AnsweredUnit {
  /** What it settled is noted by it. */
  id: string;
  answer: PackUnit;
  /** The product that was asked about. */
  example: BulkProductRow;
}

export interface WorkbenchState {
  /** The outlet that gets the stock. */
  storeId: string | null;
  storeName: string | null;
  /** Whether it sells from the catalog: else it can't have stock of it. */
  keepsStock: boolean;
  /** The other outlets that list products one by one: what is imported isn't on sale there. */
  choosingOutlets: number;
  rights: IntakeRights;
  /** How the business sells most of its products, and whether the server keeps which units are sold. */
  businessProfile: IntakeProfile | null;
  reviewedUnitFlags: UnitFlagsCapability;

  query: string;
  filter: SheetFilter;
  /** Rows that were edited under a filter stay in view until it changes. */
  held: ReadonlySet<string>;
  page: number;
  pageSize: number;
  selectedId: string | null;
  /** On narrow windows the editor opens over the sheet. */
  isEditorOpen: boolean;
  /** Somebody types rows in, so an empty draft shows its table. */
  isTyping: boolean;
  /** The field to focus once it is on screen. */
  focus: { rowId: string; field: RowField } | null;

  catalogCheck: (CatalogCheck & { at: number }) | null;
  error: string;
  notice: string;
  /** What the last addition brought in, for the wizard. */
  landingSummary: string;
  aiStatus: string;
  photoStatus: string;

  pending: IntakeCsvSelection | null;
  isAdding: boolean;
  pasteText: string | null;
  isLibraryOpen: boolean;
  isCameraOpen: boolean;
  isGalleryOpen: boolean;

  /** An import is being prepared or runs. */
  busy: boolean;
  run: RunProgress | null;
  stopping: boolean;
  /** The import dialog; with ids, it is for a retry. */
  confirming: { retryIds: readonly string[] | null } | null;
  uploading: boolean;
  queueing: boolean;
  progress: string;

  /** In per cent, as typed. */
  margin: string;
  /** What amounts are for, as last said. Another answer to the same question changes the same rows. */
  answered: Partial<Record<keyof AmountUnits, AnsweredUnit>>;
}

/** What the screen around the workbench knows. */
export type GivenState = Pick<WorkbenchState, 'storeId' | 'storeName' | 'rights'> &
  Partial<Pick<WorkbenchState, 'keepsStock' | 'choosingOutlets'>>;

const DEFAULT_MARGIN = '20';

export const newWorkbenchState = (given: GivenState): WorkbenchState => ({
  keepsStock: true,
  choosingOutlets: 0,
  ...given,
  businessProfile: null,
  reviewedUnitFlags: 'unknown',
  query: '',
  filter: 'all',
  held: new Set(),
  page: 0,
  pageSize: PAGE_SIZE,
  selectedId: null,
  isEditorOpen: false,
  isTyping: false,
  focus: null,
  catalogCheck: null,
  error: '',
  notice: '',
  landingSummary: '',
  aiStatus: '',
  photoStatus: '',
  pending: null,
  isAdding: false,
  pasteText: null,
  isLibraryOpen: false,
  isCameraOpen: false,
  isGalleryOpen: false,
  busy: false,
  run: null,
  stopping: false,
  confirming: null,
  uploading: false,
  queueing: false,
  progress: '',
  margin: DEFAULT_MARGIN,
  answered: {},
});
