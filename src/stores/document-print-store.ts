import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import { STORAGE_KEYS } from '@/constants/printing';
import type { DocumentKind, DocumentPrintTarget, DocumentTargets } from '@/lib/documents/kinds';
import { followOtherTabs, storedPreferences } from '@/lib/values/stored-preferences';

/** How this device prints documents. */
export interface DocumentPrintPrefs {
  /** The system printer that the desktop shell sends A4 pages to; without one the print dialog asks. */
  a4PrinterName: string | null;
  a4PrinterLabel: string | null;
  /** Straight to that printer, without a dialog. */
  a4Silent: boolean;
  /** What the person chose for a kind of document; the others follow their default. */
  targets: DocumentTargets;
}

interface DocumentPrintState extends DocumentPrintPrefs {
  /** What this device had kept has been read. */
  hydrated: boolean;
  setA4Printer(name?: string | null, label?: string | null): void;
  setA4Silent(silent: boolean): void;
  setTarget(kind: DocumentKind, target?: DocumentPrintTarget | null): void;
  resetTargets(): void;
}

export const DEFAULT_DOCUMENT_PRINT_PREFS: DocumentPrintPrefs = {
  a4PrinterName: null,
  a4PrinterLabel: null,
  a4Silent: false,
  targets: {},
};

export const useDocumentPrintStore = create<DocumentPrintState>()(
  persist(
    (set, get) => ({
      ...DEFAULT_DOCUMENT_PRINT_PREFS,
      hydrated: false,
      setA4Printer: (name, label) => {
        const a4PrinterName = name?.trim() || null;
        const a4PrinterLabel = a4PrinterName && (label?.trim() || a4PrinterName);
        // A print without a dialog never goes to a printer that nobody named.
        set({ a4PrinterName, a4PrinterLabel, a4Silent: get().a4Silent && a4PrinterName !== null });
      },
      setA4Silent: (silent) => set({ a4Silent: silent && get().a4PrinterName !== null }),
      setTarget: (kind, target) => {
        const { [kind]: _before, ...others } = get().targets;
        set({ targets: target ? { ...others, [kind]: target } : others });
      },
      resetTargets: () => set({ targets: {} }),
    }),
    {
      name: STORAGE_KEYS.PRINTER_PREFERENCES,
      version: 1,
      storage: storedPreferences(),
      partialize: ({ a4PrinterName, a4PrinterLabel, a4Silent, targets }): DocumentPrintPrefs => ({
        a4PrinterName,
        a4PrinterLabel,
        a4Silent,
        targets,
      }),
      onRehydrateStorage:
        ({ hydrated }) =>
        () => {
          if (!hydrated) useDocumentPrintStore.setState({ hydrated: true });
        },
    },
  ),
);
followOtherTabs(useDocumentPrintStore);
