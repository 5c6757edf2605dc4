/*
 * Lets a merchant turn off all products at one outlet, optionally moving it to a new catalog, and
 * undo that later. Choosing a mode opens a sheet whose whole state is one OpenReset object; a
 * preview is then read, the outlet's name typed, and a last alert confirmed before anything is
 * written. Preview, reset and undo all run through one wrapper that sets the shared busy flag and
 * turns failures into toasts. After a reset or an undo, the parent is told first and the history
 * is read again.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Loaded, useServerData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button, Sheet, TextField } from '@/components/kit';
import { DemoCard, DemoSectionHeader, demoHub } from '@/components/organisation/form';
import { showActionSheet } from '@/components/overlays/alerts';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import {
  outletNameConfirmed,
  productCountLabel,
  RESET_MODE_LABELS,
  sharingOutletsLine,
} from '@/lib/organisation/product-reset';
import { messageOr } from '@/lib/values/error-message';
import {
  listOutletProductResets,
  type ProductReset,
  type ProductResetMode,
  type ProductResetPreview,
  previewOutletProductReset,
  runOutletProductReset,
  undoOutletProductReset,
} from '@/services/catalog/business-api-service';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { Hint, QuietButton } from '../fields';

interface OutletProductResetSectionProps {
  merchantId: string;
  storeId: string;
  /** The form beside it has changes, which a reset would overtake. */
  dirty: boolean;
  /**
   * Called after a successful reset and after a successful undo, since both change what the outlet
   * sells.
   */
  onApplied: () => void;
}

/**
 * Everything the open sheet knows. It is replaced and never mutated, because loadPreview compares
 * objects by identity to tell whether the sheet is still the one it started from.
 */
interface OpenReset {
  mode: ProductResetMode;
  newCatalogName: string;
  typedName: string;
  /**
   * Null until the service has answered. Until then the sheet asks for the catalog's name in
   * new_catalog mode, or says that it is counting in unlist_all mode.
   */
  preview: ProductResetPreview | null;
}

/** Clears the outlet's range at this outlet only. Every reset is remembered, and the newest can be undone. */
export function OutletProductResetSection({ merchantId, storeId, dirty, onApplied }: OutletProductResetSectionProps) {
  const timezone = useStoreTimezone(storeId);
  const [open, setOpen] = useState<OpenReset | null>(null);
  const [busy, setBusy] = useState(false);
  // Besides the past resets, the reading names the one that can be undone, and only that row gets
  // an Undo button.
  const history = useServerData(`product-resets:${merchantId}:${storeId}`, () =>
    listOutletProductResets(merchantId, storeId),
  );

  // Runs one request with the busy flag set. It doesn't reject when the work fails: the error
  // becomes a toast, with the fallback for when it has no message of its own, and the result is
  // false. Callers can therefore leave the promise unhandled.
  async function working(fallback: string, work: () => Promise<void>): Promise<boolean> {
    setBusy(true);
    try {
      await work();
      return true;
    } catch (error) {
      showErrorToast(messageOr(error, fallback));
      return false;
    } finally {
      setBusy(false);
    }
  }

  /** Whoever has closed the sheet meanwhile doesn't get it back. */
  const loadPreview = async (reset: OpenReset) => {
    // Applies a result only if the sheet still holds the very object the request began with.
    // Closing the sheet makes it null and typing makes a new object, so a preview asked for one
    // catalog name isn't attached to another typed meanwhile.
    const follow = (next: OpenReset | null) => setOpen((shown) => (shown === reset ? next : shown));
    const isLoaded = await working('Could not load the reset preview.', async () => {
      // A blank name is left out as undefined, which is what happens in unlist_all mode, where no
      // name is ever asked for.
      const asked = { mode: reset.mode, new_catalog_name: reset.newCatalogName.trim() || undefined };
      const preview = await previewOutletProductReset(merchantId, storeId, asked);
      follow({ ...reset, preview });
    });
    // Without a preview there is nothing to confirm, so a failed read closes the sheet, unless it
    // has changed since.
    if (!isLoaded) follow(null);
  };
  const begin = (mode: ProductResetMode) => {
    const reset: OpenReset = { mode, newCatalogName: '', typedName: '', preview: null };
    setOpen(reset);
    // This mode needs no name, so counting starts as the sheet opens. The same object goes to
    // setOpen and loadPreview, which the identity check relies on. In new_catalog mode the preview
    // waits for Continue.
    if (mode === 'unlist_all') void loadPreview(reset);
  };
  const askHow = () => {
    if (dirty) {
      return showActionSheet(
        'Save your changes first',
        'This outlet has unsaved changes. Save or discard them, then reset products.',
      );
    }
    showActionSheet(
      'Reset products',
      'Products are only turned off at this outlet (archived, history kept). Nothing is deleted, and other outlets are not changed.',
      [
        { text: RESET_MODE_LABELS.unlist_all, onPress: () => begin('unlist_all') },
        { text: RESET_MODE_LABELS.new_catalog, onPress: () => begin('new_catalog') },
        { text: 'Cancel', style: 'cancel' },
      ],
    );
  };

  // Reached from the alert shown right after a reset and, by way of askToUndo, from the history.
  const undo = (resetId: string) =>
    working('Could not undo the reset.', async () => {
      const { restored_count, skipped_count } = await undoOutletProductReset(merchantId, storeId, resetId);
      const restored = `${productCountLabel(restored_count)} turned back on.`;
      // The second sentence appears only when something was skipped: a skipped_count of 2 adds "2
      // could not be (deleted since)."
      showSuccessToast(skipped_count > 0 ? `${restored} ${skipped_count} could not be (deleted since).` : restored);
      onApplied();
      history.retry();
    });

  // Writes the reset. The outlet name goes along exactly as typed, while the catalog name is
  // trimmed and sent only in new_catalog mode; in the other mode the spread of false adds no
  // field.
  const run = ({ mode, newCatalogName, typedName }: OpenReset) =>
    working('Could not reset products.', async () => {
      const result = await runOutletProductReset(merchantId, storeId, {
        mode,
        confirm_name: typedName,
        ...(mode === 'new_catalog' && { new_catalog_name: newCatalogName.trim() }),
      });
      // Runs only once the service has answered. After a failure the sheet stays open with its
      // entries, ready for another try.
      setOpen(null);
      onApplied();
      history.retry();
      const count = productCountLabel(result.unlisted_count);
      // Offers an undo straight away by the returned reset_id, so it needn't wait for the history
      // to be read again.
      showActionSheet(
        'Products reset',
        result.mode === 'new_catalog'
          ? `This outlet now uses “${result.new_catalog?.name ?? 'the new catalog'}”. ${count} turned off here. Add new products with Bulk add.`
          : `${count} turned off at this outlet. Turn products on below, or add new ones with Bulk add.`,
        [
          { text: 'Undo', onPress: () => void undo(result.reset_id) },
          { text: 'Done', style: 'cancel' },
        ],
      );
    });

  // The last step before the write: the sheet's button only opens this alert, and the reset starts
  // from its destructive choice.
  const confirmRun = (reset: OpenReset) => {
    if (!reset.preview) return;
    showActionSheet(
      `Reset ${reset.preview.store_name}?`,
      `${productCountLabel(reset.preview.unlist_count)} will be turned off at this outlet only. You can undo this from Reset history.`,
      [
        { text: 'Reset products', style: 'destructive', onPress: () => void run(reset) },
        { text: 'Cancel', style: 'cancel' },
      ],
    );
  };

  // Explains beforehand what an undo does, which depends on the mode: a new_catalog reset also
  // moved the outlet to another catalog, so undoing it moves the outlet back.
  const askToUndo = ({ id, mode, unlisted_count }: ProductReset) => {
    const count = productCountLabel(unlisted_count);
    showActionSheet(
      'Undo this reset?',
      mode === 'new_catalog'
        ? `Moves this outlet back to its previous catalog and turns the ${count} the reset switched off back on.`
        : `Turns the ${count} the reset switched off back on, and restores the listing setting.`,
      [
        { text: 'Undo reset', onPress: () => void undo(id) },
        { text: 'Cancel', style: 'cancel' },
      ],
    );
  };

  return (
    <DemoCard>
      <DemoSectionHeader
        icon="refresh-outline"
        title="Start over with products"
        subtitle="Turn off everything this outlet sells. Other outlets keep theirs."
      />
      <View style={styles.rows}>
        <QuietButton label="Reset products…" disabled={busy} danger onPress={askHow} />
        <Loaded from={history} what="the reset history">
          {({ resets, undoable_reset_id }) => (
            <>
              {resets.length > 0 ? <Text style={styles.heading}>Reset history</Text> : null}
              {resets.map((reset) => (
                <View key={reset.id} style={styles.line}>
                  <View style={styles.words}>
                    <Text style={styles.title}>{historyTitle(reset)}</Text>
                    <Hint>{historyFacts(reset, timezone)}</Hint>
                  </View>
                  {reset.id === undoable_reset_id ? (
                    <QuietButton label="Undo" disabled={busy} onPress={() => askToUndo(reset)} />
                  ) : null}
                </View>
              ))}
            </>
          )}
        </Loaded>
      </View>
      {open ? (
        <ResetSheet
          reset={open}
          busy={busy}
          onChange={setOpen}
          onClose={() => setOpen(null)}
          onPreview={() => void loadPreview(open)}
          onConfirm={() => confirmRun(open)}
        />
      ) : null}
    </DemoCard>
  );
}

/**
 * The catalog name is used only for new_catalog resets, and the title does without it when the
 * record has none.
 */
function historyTitle({ mode, new_catalog_name: name, unlisted_count }: ProductReset): string {
  const moved = name ? `Moved to new catalog “${name}”` : 'Moved to new catalog';
  return `${mode === 'new_catalog' ? moved : 'Turned off everything'} · ${productCountLabel(unlisted_count)}`;
}

/**
 * Shows the first 8 characters of the ID, so "3f2a9c41-77d0" reads "3f2a9c41". The undone part
 * appears once undone_at is set, with a missing restored_count taken as 0.
 */
function historyFacts({ id, created_at, undone_at, restored_count }: ProductReset, timezone: string): string {
  const undone = undone_at ? ` · Undone (${productCountLabel(restored_count ?? 0)} back on)` : '';
  return `${formatStoreDateTime(created_at, timezone)} · Reset ID ${id.slice(0, 8)}${undone}`;
}

interface ResetSheetProps {
  reset: OpenReset;
  busy: boolean;
  /**
   * Takes a complete replacement object, so each field handler spreads the current reset and
   * changes one value.
   */
  onChange: (reset: OpenReset) => void;
  onClose: () => void;
  onPreview: () => void;
  onConfirm: () => void;
}

/**
 * One sheet with three faces, picked from mode and preview: naming the new catalog, counting, and
 * confirming. It keeps no state itself. The danger button stays disabled until a preview exists
 * and outletNameConfirmed accepts the typed name against the preview's store_name.
 */
function ResetSheet({ reset, busy, onChange, onClose, onPreview, onConfirm }: ResetSheetProps) {
  const colors = useThemeColor();
  const { mode, preview, newCatalogName, typedName } = reset;
  const text = [styles.text, { color: colors.neutral }];
  // Turns false as soon as the preview arrives, which moves the open sheet from the naming step to
  // the confirming step.
  const asksName = mode === 'new_catalog' && !preview;
  return (
    <Sheet
      visible
      scroll
      onClose={onClose}
      title={asksName ? 'Name the new catalog' : 'Reset products'}
      footer={
        <View style={styles.buttons}>
          <Button title="Cancel" variant="secondary" onPress={onClose} style={styles.button} />
          {asksName ? (
            <Button
              title="Continue"
              loading={busy}
              disabled={!newCatalogName.trim()}
              onPress={onPreview}
              style={styles.button}
            />
          ) : (
            <Button
              title="Reset products"
              variant="danger"
              loading={busy}
              disabled={!preview || !outletNameConfirmed(typedName, preview.store_name)}
              onPress={onConfirm}
              style={styles.button}
            />
          )}
        </View>
      }
    >
      <View style={styles.rows}>
        {asksName ? (
          <TextField
            label="New catalog’s name"
            placeholder="e.g. New range"
            value={newCatalogName}
            onChangeText={(name) => onChange({ ...reset, newCatalogName: name })}
          />
        ) : preview ? (
          <>
            <Text style={text}>
              {`${productCountLabel(preview.unlist_count)} will be turned off at ${preview.store_name}. Stock and history stay.`}
            </Text>
            <Text style={text}>{sharingOutletsLine(preview.other_outlets)}</Text>
            <TextField
              label="Type the outlet’s name to confirm"
              placeholder={preview.store_name}
              autoCapitalize="none"
              value={typedName}
              onChangeText={(typed) => onChange({ ...reset, typedName: typed })}
            />
          </>
        ) : (
          <Text style={text}>Counting products…</Text>
        )}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  rows: { gap: 12 },
  heading: { fontSize: 12, fontWeight: '700', color: demoHub.slate700 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1, minWidth: 0 },
  title: { fontSize: 13, fontWeight: '600', color: demoHub.slate800 },
  text: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
  buttons: { flexDirection: 'row', gap: 12, marginTop: 16 },
  button: { flex: 1 },
});
