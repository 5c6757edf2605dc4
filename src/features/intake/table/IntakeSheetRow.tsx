/*
 * Draws one product row, either as a table line with cells that are typed in directly or as a card
 * to tap. The exported row component works out status and title once and hands them to whichever
 * form applies, so both tell the same story. Cells commit their text to the workbench, and a focus
 * request in its store moves the cursor to a given cell. Opening a row, in either form, just sets
 * the selected id and the open flag in that store. Heading and lines share one column list, which
 * keeps them aligned.
 */
import { useEffect, useRef } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { IntakePhoto } from '@/components/intake/IntakePhoto';
import { StatusBadge } from '@/components/kit';
import { capturePhotos } from '@/lib/intake/capture-photos';
import { heldByCatalog } from '@/lib/intake/catalog-check';
import { describePackaging, packagingEvidence } from '@/lib/intake/evidence';
import { readMoney } from '@/lib/intake/money';
import type { BulkProductRow } from '@/lib/intake/row';
import { bulkRowHasWarning } from '@/lib/intake/row-problems';
import { rowStatus, working } from '@/lib/intake/sheet';
import { fieldAmount } from '@/lib/money';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import type { BadgeTone } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { TypedField } from '../kit';
import { type RowField, useWorkbench, useWorkbenchState } from '../workbench';

interface IntakeSheetRowProps {
  row: BulkProductRow;
  /**
   * Counted from 1 within the view. It names a row that has no name yet and tells the cells of a
   * column apart in their labels.
   */
  number: number;
  /** What keeps it from being imported. */
  reason?: string;
  /** A pack's prices and stock as they will stand there. */
  onTill: string | null;
  isReady: boolean;
  isSkipped: boolean;
  isSelected: boolean;
  /** The columns of a table; null for a list. */
  cells: readonly Cell[] | null;
  disabled: boolean;
}

interface Cell {
  field: Exclude<RowField, 'sku'>;
  label: string;
  /**
   * Share of the width left beside the fixed status column. The full set adds up to 8.8, so the
   * name at 3 takes about 34% of it.
   */
  flex: number;
  numeric?: boolean;
}

export const CELLS: readonly Cell[] = [
  { field: 'name', label: 'Product name', flex: 3 },
  { field: 'packaging', label: 'Pack size', flex: 1.5 },
  { field: 'cost', label: 'Cost', flex: 1, numeric: true },
  { field: 'price', label: 'Price', flex: 1, numeric: true },
  { field: 'stockQty', label: 'Stock', flex: 0.8, numeric: true },
  { field: 'barcode', label: 'Barcode', flex: 1.5 },
];

/**
 * Without the barcode the shares add up to 7.3, and the name grows to about 41%.
 */
export const NARROW_CELLS = CELLS.filter(({ field }) => field !== 'barcode');

/**
 * Fixed rather than a share, and used by heading and rows alike, so the status column starts at
 * the same place in both.
 */
const STATUS_WIDTH = 210;
const EDGE = 12;

/**
 * Uses the same line style, flex values and status width as TableRow. A change to one without the
 * other would shift the labels off their columns.
 */
export function SheetHeading({ cells }: { cells: readonly Cell[] }) {
  const colors = useThemeColor();
  const word = (text: string) => (
    <Text numberOfLines={1} style={[styles.heading, { color: colors.neutral }]}>
      {text}
    </Text>
  );
  return (
    <View style={[styles.line, styles.headingLine, { backgroundColor: colors.surfaceMuted }]}>
      {cells.map(({ field, label, flex }) => (
        <View key={field} style={{ flex }}>
          {word(label)}
        </View>
      ))}
      <View style={styles.status}>{word('Status')}</View>
    </View>
  );
}

/**
 * The uom shows only when there is no packaging at all. Packaging with neither text nor a single
 * unit gives an empty cell, not the uom.
 */
const packText = ({ packaging, uom }: BulkProductRow) =>
  packaging ? packaging.text || (packaging.singleUnit ?? '') : uom;

/**
 * A stock of exactly '0' shows as an empty cell, the counterpart of emptyOf, which stores '0' when
 * the cell is cleared.
 */
const textOf = (row: BulkProductRow, field: Cell['field']) =>
  field === 'packaging' ? packText(row) : field === 'stockQty' && row.stockQty === '0' ? '' : row[field];

/**
 * The first match wins. A published row is 'primary' even if an error is still on it, and a row
 * with an error is 'danger' even if it is ready to import. 'warning' is what remains: not ready,
 * not skipped and not being worked on.
 */
function toneOf(row: BulkProductRow, isReady: boolean, isSkipped: boolean): BadgeTone {
  if (row.publishedProductId) return 'primary';
  if (row.publishError) return 'danger';
  return isReady ? 'success' : isSkipped || working(row) ? 'neutral' : 'warning';
}

/** Drawn anew only when something of its own changes. */
export function IntakeSheetRow(props: IntakeSheetRowProps) {
  const { row, number, isReady, isSkipped } = props;
  // Work under way replaces the usual label. The tone is settled apart from it, so a ready row
  // being worked on stays 'success'.
  const status = {
    label: working(row) ?? rowStatus(row, isReady, isSkipped),
    tone: toneOf(row, isReady, isSkipped),
  };
  // A name of nothing but spaces counts as none, giving for example "Row 7".
  const title = row.name.trim() || `Row ${number}`;
  // Cells are passed once more after the spread because the check narrows just this expression,
  // and TableRow doesn't accept null.
  return props.cells ? (
    <TableRow {...props} cells={props.cells} status={status} title={title} />
  ) : (
    <ListRow {...props} status={status} title={title} />
  );
}

interface DrawnRowProps extends IntakeSheetRowProps {
  status: { label: string; tone: BadgeTone };
  title: string;
}

type TableRowProps = DrawnRowProps & { cells: readonly Cell[] };

function TableRow({ row, number, reason, onTill, isSelected, disabled, status, title, cells }: TableRowProps) {
  const colors = useThemeColor();
  const { store, draft } = useWorkbench();
  // Only the first photo is shown; with none, `photo` is undefined and the picture is left out.
  const [photo] = capturePhotos(row);
  // Once published, a row's cells are locked here, though it can still be opened.
  const isFinished = Boolean(row.publishedProductId);
  // One note at a time, the most pressing first: what blocks the import, then a warning from
  // publishing, then a cost above the price.
  const note = reason ?? row.publishWarning ?? (bulkRowHasWarning(row) ? DEAR : undefined);
  // Where a row says what it needs, "Needs review" on each would only take its room.
  const isPlain = Boolean(reason) && status.tone === 'warning';
  // A plain row drops its badge and gives the reason up to three lines in the warning colour;
  // otherwise the note keeps to one line under the badge. The Pressable covers the status column
  // alone, so taps on the cells go to their fields.
  return (
    <View style={isSelected && { backgroundColor: colors.primarySoft }}>
      <View style={styles.line}>
        {cells.map((cell) => (
          <View key={cell.field} style={[styles.cell, { flex: cell.flex }]}>
            {photo && cell.field === 'name' ? (
              <IntakePhoto photo={photo} scope={draft.scope} style={styles.photo} label={`Photo of ${title}`} />
            ) : null}
            <View style={styles.words}>
              <CellField row={row} cell={cell} number={number} disabled={disabled || isFinished} />
            </View>
          </View>
        ))}
        <Pressable
          role="button"
          accessibilityLabel={`Open ${title}: ${status.label}`}
          aria-current={isSelected || undefined}
          onPress={() => store.setState({ selectedId: row.id, isEditorOpen: true })}
          style={({ pressed, hovered }) => [styles.status, styles.open, (pressed || hovered) && rowHighlight(colors)]}
        >
          <View style={styles.words}>
            {isPlain ? null : <StatusBadge label={status.label} tone={status.tone} />}
            {note ? (
              <Text
                numberOfLines={isPlain ? 3 : 1}
                style={[styles.note, { color: isPlain ? colors.warningStrong : colors.neutral }]}
              >
                {note}
              </Text>
            ) : null}
          </View>
          <Icon name="chevron-forward" size={16} color={colors.neutral} />
        </Pressable>
      </View>
      {onTill ? (
        <Text
          style={[styles.note, styles.onTill, { color: colors.neutral }]}
        >{`${heldByCatalog(row) ? 'In your list' : 'On the till'}: ${onTill}`}</Text>
      ) : null}
    </View>
  );
}

function CellField({
  row,
  cell,
  number,
  disabled,
}: {
  row: BulkProductRow;
  cell: Cell;
  number: number;
  disabled: boolean;
}) {
  const { store, editRow, setPackagingText, nextRow } = useWorkbench();
  const input = useRef<TextInput>(null);
  const { field, label, numeric } = cell;
  // Boils the shared request down to yes or no for this one cell.
  const isWanted = useWorkbenchState(({ focus }) => focus?.rowId === row.id && focus.field === field);
  // The request is used up once: it is cleared after focusing, or the cell would take the cursor
  // again when it is next mounted, say on paging back. As effects also run on mounting, a request
  // made before the cell existed still works.
  useEffect(() => {
    if (!isWanted) return;
    input.current?.focus();
    store.setState({ focus: null });
  }, [isWanted, store]);
  // Packaging has its own setter; the other fields are written straight to the row under their own
  // name. Clearing the price stores '', clearing the stock stores '0'. Submitting passes the same
  // field to nextRow.
  return (
    <TypedField
      compact
      label={`${label} · row ${number}`}
      numeric={numeric}
      value={textOf(row, field)}
      disabled={disabled}
      inputRef={input}
      onCommit={(text) =>
        field === 'packaging' ? setPackagingText(row, text) : editRow(row.id, { [field]: text || emptyOf(field) })
      }
      onSubmit={() => nextRow(row, field)}
    />
  );
}

const emptyOf = (field: RowField) => (field === 'stockQty' ? '0' : '');

/**
 * Nothing is typed in a card: the whole of it is one button that opens the editor.
 */
function ListRow({ row, reason, onTill, status, title, isSelected }: DrawnRowProps) {
  const colors = useThemeColor();
  const { store, draft } = useWorkbench();
  const [photo] = capturePhotos(row);
  const pack = row.packaging && describePackaging(row.packaging);
  // Stock that reads as zero or can't be read gives an empty string, which the filter below drops.
  const stock = readMoney(row.stockQty) ? `${row.stockQty} in stock` : '';
  // Empty facts are removed before joining so that no stray dots appear: a uom of "Each" and a
  // stock of 12 alone give "Each · 12 in stock". The line gives way to onTill when there is one.
  const facts = [pack || row.uom, stock, packagingEvidence(row.packaging ?? NO_PACKAGING), row.barcode].filter(Boolean);
  // A price of 0 or one that can't be read shows as "No price". Otherwise fieldAmount gets it
  // times 100, so 12.5 goes in as 1250.
  const price = readMoney(row.price);
  return (
    <Pressable
      role="button"
      accessibilityLabel={`Open ${title}: ${status.label}`}
      onPress={() => store.setState({ selectedId: row.id, isEditorOpen: true })}
      style={({ pressed, hovered }) => [
        styles.line,
        styles.card,
        isSelected && { backgroundColor: colors.primarySoft },
        (pressed || hovered) && rowHighlight(colors),
      ]}
    >
      {photo ? (
        <IntakePhoto photo={photo} scope={draft.scope} style={styles.photo} label={`Photo of ${title}`} />
      ) : null}
      <View style={styles.words}>
        <Text numberOfLines={2} style={[styles.name, { color: colors.neutralStrong }]}>
          {title}
        </Text>
        <Text numberOfLines={1} style={[styles.note, { color: colors.neutral }]}>
          {onTill ?? facts.join(' · ')}
        </Text>
        {reason ? (
          <Text numberOfLines={2} style={[styles.note, { color: colors.warningStrong }]}>
            {reason}
          </Text>
        ) : null}
      </View>
      <View style={styles.end}>
        <Text style={[styles.price, { color: price ? colors.neutralStrong : colors.neutral }]}>
          {price ? fieldAmount(price * 100, row.currency) : 'No price'}
        </Text>
        {reason && status.tone === 'warning' ? null : <StatusBadge label={status.label} tone={status.tone} />}
      </View>
    </Pressable>
  );
}

/**
 * Declared below the components that use it, which works because they read it when drawing, after
 * the module has loaded.
 */
const DEAR = 'Costs more than it sells for.';
/**
 * For rows without packaging, so that packagingEvidence gets an object either way.
 */
const NO_PACKAGING = { text: '', outerUnit: 'Carton', confirmed: true };

/**
 * minWidth 0 on `words` lets long text be cut short instead of pushing its neighbours out. The
 * card's negative outline offset draws the outline inside its edge, where the clipped surface
 * around the list can't cut it off.
 */
const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingHorizontal: EDGE, paddingVertical: 8 },
  cell: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  headingLine: { paddingVertical: 10 },
  heading: { fontSize: FONT_SIZE.sm, fontWeight: '700' },
  status: { width: STATUS_WIDTH },
  open: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 6,
    borderRadius: 8,
  },
  words: { flex: 1, minWidth: 0, gap: 2 },
  note: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  onTill: { paddingHorizontal: EDGE, paddingBottom: 8, marginTop: -2 },
  card: { alignItems: 'flex-start', minHeight: 64, outlineOffset: -3 },
  photo: { width: 44, height: 44 },
  name: { fontSize: FONT_SIZE.md, fontWeight: '600' },
  end: { alignItems: 'flex-end', gap: 6 },
  price: { fontSize: FONT_SIZE.md, fontWeight: '700', fontVariant: ['tabular-nums'] },
});
