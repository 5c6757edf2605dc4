/*
 * Carries a price book between its stored shape and the text fields of a form, checks what was
 * typed, and words its validity and its catalog choices for display. priceBookFormFrom turns nulls
 * into empty strings for editing, and priceBookFormToInput turns blank dates back into nulls. The
 * conversion to input checks nothing itself, so validatePriceBookForm has to run before it.
 */
import { addCalendarDay } from '@/lib/dates/calendar-date';

// What a price book is called, which catalog it prices and when it holds.

interface PriceBook {
  name: string;
  catalog_id: string | null;
  catalog_name: string | null;
  valid_from: string | null;
  valid_to: string | null;
  is_active: boolean;
}

/** Dates are "YYYY-MM-DD"; empty is open-ended. */
export interface PriceBookForm {
  name: string;
  catalogId: string;
  catalogName: string;
  validFrom: string;
  validTo: string;
  isActive: boolean;
}

export type PriceBookErrors = Partial<Record<keyof PriceBookForm, string>>;

export const emptyPriceBookForm = (catalogId = '', catalogName = ''): PriceBookForm => ({
  name: '',
  catalogId,
  catalogName,
  validFrom: '',
  validTo: '',
  isActive: true,
});

export const priceBookFormFrom = (book: PriceBook): PriceBookForm => ({
  name: book.name,
  catalogId: book.catalog_id ?? '',
  catalogName: book.catalog_name ?? '',
  validFrom: book.valid_from ?? '',
  validTo: book.valid_to ?? '',
  isActive: book.is_active,
});

/**
 * The pattern alone would accept 2025-02-29. Adding zero days and comparing the outcome with the
 * text catches days that the calendar doesn't have.
 */
const isRealDate = (text: string) => /^\d{4}-\d{2}-\d{2}$/.test(text) && addCalendarDay(text, 0) === text;

export function validatePriceBookForm(
  form: PriceBookForm,
  { requireCatalog = false }: { requireCatalog?: boolean } = {},
): PriceBookErrors {
  const [from, to] = [form.validFrom.trim(), form.validTo.trim()];
  // A blank date is valid, as it leaves that end open.
  const wrong = (date: string) => (date && !isRealDate(date) ? 'Use YYYY-MM-DD.' : undefined);
  // Comparing as strings is sound only for two well-formed dates, hence the checks first. Equal
  // dates pass, which makes a book for a single day possible.
  const isReversed = !wrong(from) && !wrong(to) && from && to && from > to;
  const errors: PriceBookErrors = {
    name: form.name.trim() ? undefined : 'Name is required.',
    catalogId: requireCatalog && !form.catalogId.trim() ? 'Catalog is required.' : undefined,
    validFrom: wrong(from),
    validTo: isReversed ? 'End date must be on or after the start date.' : wrong(to),
  };
  // Drops the fields without a message, so an empty object means that the form is valid.
  return Object.fromEntries(Object.entries(errors).filter(([, error]) => error));
}

/**
 * A blank catalog leaves catalog_id out altogether, since spreading an empty string adds no key,
 * whereas blank dates are sent as null.
 */
export const priceBookFormToInput = (form: PriceBookForm) => ({
  name: form.name.trim(),
  ...(form.catalogId.trim() && { catalog_id: form.catalogId.trim() }),
  valid_from: form.validFrom.trim() || null,
  valid_to: form.validTo.trim() || null,
  is_active: form.isActive,
});

export function formatPriceBookValidity({
  valid_from: from,
  valid_to: to,
}: Pick<PriceBook, 'valid_from' | 'valid_to'>) {
  if (from && to) return `${from} → ${to}`;
  if (from) return `From ${from}`;
  return to ? `Until ${to}` : 'Open-ended';
}

export const PRICE_BOOK_CATALOG_LOAD_MESSAGES = {
  missingMerchant: 'Could not load catalogs for this business. Refresh the page and try again.',
  loading: 'Loading catalogs…',
  empty: 'No catalogs yet. Create one under Catalogs, then come back.',
  failedFallback: 'Could not load catalogs. Refresh the page and try again.',
};

export interface CatalogChoice {
  id: string;
  name: string;
  is_default?: boolean;
}

export interface CatalogPickerView<Catalog> {
  catalogs: readonly Catalog[];
  canPick: boolean;
  message: string | null;
  messageTone: 'error' | 'muted' | null;
}

export function priceBookCatalogPickerView<Catalog extends CatalogChoice>(from: {
  merchantId: string | null;
  loading: boolean;
  error: string | null;
  catalogs: readonly Catalog[];
}): CatalogPickerView<Catalog> {
  const texts = PRICE_BOOK_CATALOG_LOAD_MESSAGES;
  const none = (message: string, messageTone: 'error' | 'muted') => ({
    catalogs: [],
    canPick: false,
    message,
    messageTone,
  });
  // The order decides which message shows. Without a merchant the picker reports that error even
  // while loading, and an empty list is called empty only after loading has ended without an
  // error.
  if (!from.merchantId) return none(texts.missingMerchant, 'error');
  if (from.loading) return none(texts.loading, 'muted');
  if (from.error) return none(from.error, 'error');
  if (from.catalogs.length === 0) return none(texts.empty, 'muted');
  return { catalogs: from.catalogs, canPick: true, message: null, messageTone: null };
}

/**
 * Takes the first catalog marked as default, else the first in the list; an empty list gives
 * undefined.
 */
export const pickDefaultPriceBookCatalog = <Catalog extends CatalogChoice>(
  catalogs: readonly Catalog[],
): Catalog | undefined => catalogs.find(({ is_default }) => is_default) ?? catalogs[0];
