/*
 * A sheet for creating a price book or editing one: its name, catalog, validity and whether it is
 * active. The form exists in three layers: the one the sheet opened with, the one in state, and
 * the one in use, which adds a preselected catalog where none was chosen. The fields, the
 * validation and the saving all read the last of these. Saving creates a book when none was given,
 * and otherwise updates it with the changes since opening. On success the parent is told and is
 * expected to close the sheet; on failure it stays open with its message and what was typed.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useServerData } from '@/components/data';
import { DatePickerField } from '@/components/dates';
import { Button, FilterChip, Sheet, TextField } from '@/components/kit';
import { Toggle } from '@/components/kit/Toggle';
import { Hint, Label } from '@/components/kit/Words';
import { newId } from '@/lib/ids';
import {
  emptyPriceBookForm,
  PRICE_BOOK_CATALOG_LOAD_MESSAGES,
  type PriceBookErrors,
  type PriceBookForm,
  pickDefaultPriceBookCatalog,
  priceBookCatalogPickerView,
  priceBookFormFrom,
  priceBookFormToInput,
  validatePriceBookForm,
} from '@/lib/pricing/price-book-form';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { listMerchantCatalogs } from '@/services/catalog/business-api-service';
import { createPriceBook, type PriceBookRecord, updatePriceBook } from '@/services/catalog/price-books';
import { useThemeColor } from '@/theme/theme-store';

interface PriceBookEditorProps {
  storeId: string;
  merchantId: string | null;
  /** None for a new one. */
  book?: PriceBookRecord;
  onClose(): void;
  onSaved(book: PriceBookRecord): void;
  /**
   * This handler and the one for deleting are optional, and the sheet leaves out the button of
   * whichever is missing. That is how the parent withholds an action.
   */
  onEditPrices?: () => void;
  onDelete?: () => void;
}

/** A price book but for its prices. */
export function PriceBookEditor({ storeId, merchantId, book, onClose, onSaved, ...links }: PriceBookEditorProps) {
  const colors = useThemeColor();
  // Built once and never set again, so it remains the baseline that saving compares with, even if
  // the book prop changes while the sheet is open.
  const [opened] = useState(() => (book ? priceBookFormFrom(book) : emptyPriceBookForm()));
  const [form, setForm] = useState(opened);
  const [errors, setErrors] = useState<PriceBookErrors>({});
  const [failure, setFailure] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  // The same for every try: an answer may get lost.
  const [id] = useState(newId);
  // A book from before there were catalogs is still to be given one. Without it no outlet can switch the book on.
  const isFixed = Boolean(book?.catalog_id);

  // The key is null when there is nothing to choose: the book already has its catalog, or there is
  // no organisation to list catalogs for.
  const catalogs = useServerData(isFixed || !merchantId ? null : `merchant-catalogs:${merchantId}`, () =>
    listMerchantCatalogs(merchantId ?? ''),
  );
  // Only active catalogs are offered. Loading and a failed read go in as well, so that the picker
  // can word its message under the chips.
  const picker = priceBookCatalogPickerView({
    merchantId,
    loading: catalogs.status === 'loading',
    error: catalogs.error ? messageOr(catalogs.error, PRICE_BOOK_CATALOG_LOAD_MESSAGES.failedFallback) : null,
    catalogs: (catalogs.data ?? []).filter(({ is_active }) => is_active),
  });
  // A default is sought only for a new book, and only while no catalog is chosen. An existing book
  // that lacks one isn't given one unasked; the user has to pick it.
  const usual = book || form.catalogId ? undefined : pickDefaultPriceBookCatalog(picker.catalogs);
  // The default is laid over the form while rendering and not written to state. The list may
  // arrive after the sheet has opened, and the default then appears without disturbing what has
  // been typed.
  const typed = usual ? { ...form, catalogId: usual.id, catalogName: usual.name } : form;

  // The news is merged into the form in use, not the one in state, so the first edit also stores
  // the default catalog. Typing a name, for example, keeps the name together with the preselected
  // id, and from then on no default is sought. All errors go at once, and the next save finds
  // those that remain.
  const change = (news: Partial<PriceBookForm>) => {
    setForm({ ...typed, ...news });
    setErrors({});
    setFailure(null);
  };
  const save = async () => {
    // A catalog is required only for a new book. One without a catalog can still be renamed or
    // given other dates.
    const found = validatePriceBookForm(typed, { requireCatalog: !book });
    setErrors(found);
    // The errors found are already on screen at this point. A press while a save is under way also
    // ends here, so it sends nothing.
    if (Object.keys(found).length > 0 || isSaving) return;
    setSaving(true);
    setFailure(null);
    try {
      const input = priceBookFormToInput(typed);
      // Both forms pass through the same conversion before they are compared, so a difference
      // comes from an edit and not from two ways of writing a value.
      const saving = book
        ? updatePriceBook(storeId, book.id, changesSince(priceBookFormToInput(opened), input))
        : createPriceBook(storeId, { id, ...input });
      // The wait has to be inside the try block, or a rejected request would miss the catch below
      // and leave the sheet saving for good.
      onSaved(await saving);
    } catch (error) {
      setFailure(messageOr(error, 'Could not save this price book.'));
      // Saving is reset only after a failure, to allow another try. After a success the buttons
      // stay disabled until the parent has closed the sheet, so the same book isn't sent twice.
      setSaving(false);
    }
  };

  // Each of the two dates limits the other: the start can't be picked after the end, nor the end
  // before the start. The catalog shows as plain text once the book has one, and as chips
  // otherwise.
  return (
    <Sheet
      visible
      scroll
      title={book ? book.name : 'New price book'}
      onClose={onClose}
      footer={
        <View style={styles.actions}>
          {links.onDelete ? (
            <Button title="Delete" variant="caution" disabled={isSaving} onPress={links.onDelete} />
          ) : null}
          <View style={styles.grow} />
          <Button title="Cancel" variant="secondary" disabled={isSaving} onPress={onClose} />
          <Button title={isSaving ? 'Saving…' : 'Save'} disabled={isSaving} onPress={() => void save()} />
        </View>
      }
    >
      <View style={styles.fields}>
        <TextField
          label="Name"
          placeholder="e.g. Hotel corporate rates"
          value={typed.name}
          editable={!isSaving}
          error={errors.name}
          onChangeText={(name) => change({ name })}
        />
        <View style={styles.field}>
          <Label>Catalog</Label>
          {isFixed ? (
            <Hint>{book?.catalog_name || book?.catalog_id}</Hint>
          ) : (
            <View style={styles.chips}>
              {picker.catalogs.map((catalog) => (
                <FilterChip
                  key={catalog.id}
                  label={catalog.name}
                  selected={catalog.id === typed.catalogId}
                  onPress={() => !isSaving && change({ catalogId: catalog.id, catalogName: catalog.name })}
                />
              ))}
            </View>
          )}
          {!isFixed && picker.message ? (
            <Hint style={picker.messageTone === 'error' && { color: colors.danger }}>{picker.message}</Hint>
          ) : null}
          <Wrong>{errors.catalogId}</Wrong>
        </View>
        <View style={styles.dates}>
          <OptionalDate
            label="Valid from"
            value={typed.validFrom}
            max={typed.validTo}
            error={errors.validFrom}
            disabled={isSaving}
            onChange={(validFrom) => change({ validFrom })}
          />
          <OptionalDate
            label="Valid to"
            value={typed.validTo}
            min={typed.validFrom}
            error={errors.validTo}
            disabled={isSaving}
            onChange={(validTo) => change({ validTo })}
          />
        </View>
        <View style={styles.line}>
          <View style={styles.grow}>
            <Label>Active</Label>
            <Hint>Inactive books stop applying at the till.</Hint>
          </View>
          <Toggle
            accessibilityLabel="Active"
            value={typed.isActive}
            disabled={isSaving}
            onChange={(isActive) => change({ isActive })}
          />
        </View>
        {links.onEditPrices ? (
          <Button variant="outline" title="Edit prices →" disabled={isSaving} onPress={links.onEditPrices} />
        ) : null}
        <Wrong>{failure}</Wrong>
      </View>
    </Sheet>
  );
}

/**
 * Draws nothing for a missing or empty message, so callers can place it under a field without a
 * check. The alert role lets screen readers announce the text when it appears.
 */
function Wrong({ children }: { children?: string | null }) {
  const { danger } = useThemeColor();
  return children ? (
    <Hint role="alert" style={{ color: danger }}>
      {children}
    </Hint>
  ) : null;
}

interface OptionalDateProps {
  label: string;
  value: string;
  min?: string;
  max?: string;
  error?: string;
  disabled: boolean;
  onChange(date: string): void;
}

/**
 * An unset limit becomes undefined, so a date left open on one side doesn't restrict the other.
 * The clear button shows only when there is a date to clear; otherwise a hint says that open means
 * no limit.
 */
function OptionalDate({ label, value, min, max, error, disabled, onChange }: OptionalDateProps) {
  return (
    <View style={styles.date}>
      <DatePickerField
        label={label}
        placeholder="Open-ended"
        value={value}
        min={min || undefined}
        max={max || undefined}
        onChange={onChange}
      />
      {value ? (
        <Button
          size="sm"
          variant="ghost"
          title="Clear · open-ended"
          accessibilityLabel={`Clear ${label}`}
          disabled={disabled}
          onPress={() => onChange('')}
        />
      ) : (
        <Hint>No limit when left open.</Hint>
      )}
      <Wrong>{error}</Wrong>
    </View>
  );
}

/**
 * Each date asks for a width of 160 with a gap of 12 between them, so the two stand side by side
 * from 332 upwards (160 + 12 + 160) and wrap below that.
 */
const styles = StyleSheet.create({
  fields: { gap: 16 },
  field: { gap: 6 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  dates: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  date: { flexGrow: 1, flexBasis: 160, gap: 4 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  grow: { flex: 1, minWidth: 0 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 16 },
});
