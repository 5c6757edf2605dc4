/*
 * Moves products to another catalog in steps that follow from state, not from a step counter.
 * Without product ids the sheet asks for a category, then for a target. Choosing a target sends
 * the transfer request unconfirmed, and the answer becomes the preview; agreeing sends it again
 * with confirm set, and that answer becomes the summary. useMove keeps both answers, the error and
 * the busy flag, while the sheet picks body and footer from whichever answer is the latest.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { Banner, Button, Sheet } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { LinkRow } from '@/components/kit/LinkRow';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint, Label } from '@/components/kit/Words';
import { keptFiguresNotice } from '@/lib/organisation/catalog-preview';
import { formatCatalogProductCount } from '@/lib/organisation/product-counts';
import { messageOr } from '@/lib/values/error-message';
import {
  type CatalogTransfer,
  type CatalogTransferResult,
  getMerchantShelfLabels,
  listMerchantCatalogs,
  type MerchantCatalog,
  transferCatalogProducts,
} from '@/services/catalog/business-api-service';

/**
 * Spread as it is into the transfer request, so the property names are those of the request. A
 * move names either single products or one category, not both.
 */
export type MovedProducts = { product_ids: readonly string[] } | { category_id: string };

interface MoveProductsSheetProps {
  merchantId: string;
  catalogId: string;
  /** Without any, a category is asked for first. */
  productIds: readonly string[];
  /**
   * Called when the sheet closes without a confirmed move behind it.
   */
  onClose(): void;
  /**
   * Called on closing once there is a summary, even if its moved_count is 0: the products had then
   * left the catalog already, so the caller's list is out of date all the same.
   */
  onMoved(): void;
}

/** Takes products into another catalog: where to, what that means for the outlets, and what was done. */
export function MoveProductsSheet({ merchantId, catalogId, productIds, onClose, onMoved }: MoveProductsSheetProps) {
  // productIds is read on the first render only; a later change of the prop does not alter what is
  // being moved. Null stands for a category not yet chosen.
  const [products, setProducts] = useState<MovedProducts | null>(
    productIds.length > 0 ? { product_ids: productIds } : null,
  );
  // Noted when a target is chosen, since the list of catalogs they come from is no longer at hand
  // once the preview has replaced it.
  const [currencies, setCurrencies] = useState<Currencies>([]);
  const move = useMove(merchantId, catalogId, products);
  const { preview, summary, busy } = move;
  // Refused during a request, so the sheet cannot go away before the outcome is known. Which
  // callback runs depends on the summary, not on the button: dismissing the sheet after a move
  // counts as done too.
  const close = () => {
    if (busy) return;
    if (summary) onMoved();
    else onClose();
  };

  // The footer follows the same precedence as the body: summary first, then preview, then a lone
  // Cancel for the two choosing steps. Keep both in the same order, or the buttons will not fit
  // what is shown.
  let footer = <Button title="Cancel" variant="secondary" disabled={busy} onPress={close} />;
  if (summary) footer = <Button title="Done" onPress={close} />;
  else if (preview) {
    // With 12 products and needs_stock_confirmation set, the button stays off until the box is
    // ticked. With 0 products it stays off whatever the box says.
    footer = (
      <SheetActions
        title={`Move ${formatCatalogProductCount(preview.product_count)}`}
        loading={busy}
        disabled={preview.product_count === 0 || (preview.needs_stock_confirmation && !move.confirmsStock)}
        onPress={() => void move.confirm()}
        onCancel={close}
      />
    );
  }
  return (
    <Sheet
      visible
      scroll
      title={summary?.moved_count ? 'Products moved' : products ? 'Move to another catalog' : 'Move a category'}
      onClose={close}
      footer={<View style={styles.footer}>{footer}</View>}
    >
      <View style={styles.column}>
        {move.error ? <Banner tone="danger">{move.error}</Banner> : null}
        {summary ? (
          <Label>
            {summary.moved_count
              ? `${formatCatalogProductCount(summary.moved_count)} now in ${summary.target_catalog.name}.`
              : 'These products had left this catalog already.'}
          </Label>
        ) : preview ? (
          <Preview
            currencies={currencies}
            preview={preview}
            confirmsStock={move.confirmsStock}
            onConfirmStock={move.setConfirmsStock}
          />
        ) : products ? (
          <TargetChoice
            {...{ merchantId, catalogId, busy }}
            onChoose={(target, from) => {
              // Source first, target second, the order in which Preview takes them apart. The
              // source is undefined if the list did not contain it.
              setCurrencies([from?.currency_code, target.currency_code]);
              // If the preview fails, no preview is set and the choice of targets stays on screen
              // under the error, so another tap simply tries again.
              void move.loadPreview(target.id);
            }}
          />
        ) : (
          <CategoryChoice {...{ merchantId, catalogId }} onChoose={(category_id) => setProducts({ category_id })} />
        )}
      </View>
    </Sheet>
  );
}

/** Nothing moves before the server has said what would, and the person agreed. */
function useMove(merchantId: string, catalogId: string, products: MovedProducts | null) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // The answer to the unconfirmed request. It also carries the target that confirm() sends.
  const [preview, setPreview] = useState<CatalogTransferResult | null>(null);
  // The answer to the confirmed request. Nothing here clears it, so once it is set the sheet stays
  // on its last step.
  const [summary, setSummary] = useState<CatalogTransferResult | null>(null);
  const [confirmsStock, setConfirmsStock] = useState(false);

  // Both requests pass through here. Null means either that the call was turned down or that it
  // failed, so callers leave their own state as it was on null; the reason for a failure is found
  // in `error`.
  async function ask(
    request: Pick<CatalogTransfer, 'target_catalog_id' | 'confirm' | 'confirm_stock'>,
    failure: string,
  ): Promise<CatalogTransferResult | null> {
    if (!products || busy) return null;
    setBusy(true);
    // Cleared before each attempt, so that an old message does not stand beside a new result.
    setError(null);
    try {
      // The `await` matters: with a plain `return` of the promise, a rejection would bypass the
      // catch below, and `finally` would clear busy before the answer was in.
      return await transferCatalogProducts(merchantId, catalogId, { action: 'move', ...products, ...request });
    } catch (problem) {
      setError(messageOr(problem, failure));
      return null;
    } finally {
      // Runs after success and failure alike. If busy stayed set, ask() would refuse every further
      // request and the sheet could not be closed.
      setBusy(false);
    }
  }

  return {
    ...{ busy, error, preview, summary, confirmsStock, setConfirmsStock },
    async loadPreview(target: string) {
      const found = await ask({ target_catalog_id: target }, 'Could not preview this change');
      if (!found) return;
      // Agreement about stock belongs to the figures it was given for, so a new preview begins
      // unticked.
      setConfirmsStock(false);
      setPreview(found);
    },
    async confirm() {
      if (!preview) return;
      // The target is taken from the preview and not from the row that was tapped, so what gets
      // confirmed is what the person was shown. If this request fails, the preview and the tick
      // remain and the button can be pressed again.
      const request = { target_catalog_id: preview.target_catalog.id, confirm: true, confirm_stock: confirmsStock };
      const done = await ask(request, 'Could not finish this change');
      if (done) setSummary(done);
    },
  };
}

interface TargetChoiceProps {
  merchantId: string;
  catalogId: string;
  busy: boolean;
  onChoose(target: MerchantCatalog, from: MerchantCatalog | undefined): void;
}

function TargetChoice(props: TargetChoiceProps) {
  const { merchantId, catalogId, busy, onChoose } = props;
  // The same key and the same request as on the catalogs screen, so the two must keep asking for
  // the same shape of data.
  const reading = useServerData(`merchant-catalogs:${merchantId}`, () => listMerchantCatalogs(merchantId));
  return (
    <Loaded from={reading} what="the catalogs">
      {(catalogs) => {
        // Archived catalogs and the one being left are no targets: of four catalogs with one
        // archived, two remain to choose from.
        const others = catalogs.filter(({ id, is_active }) => is_active && id !== catalogId);
        // Searched in the full list and not in `others`, which leaves this catalog out by design.
        // It is therefore found even when it is archived itself.
        const from = catalogs.find(({ id }) => id === catalogId);
        if (others.length === 0) return <Hint>There is no other catalog yet. Make one under Catalogs.</Hint>;
        return (
          <View>
            {others.map((catalog) => (
              <LinkRow
                key={catalog.id}
                label={catalog.name}
                hint={formatCatalogProductCount(catalog.product_count)}
                disabled={busy}
                onPress={() => onChoose(catalog, from)}
              />
            ))}
          </View>
        );
      }}
    </Loaded>
  );
}

interface CategoryChoiceProps {
  merchantId: string;
  catalogId: string;
  onChoose(id: string): void;
}

/**
 * Lists the categories of the catalog that is being left. The chosen id fills `products` in the
 * sheet, and that alone brings up the choice of a target.
 */
function CategoryChoice({ merchantId, catalogId, onChoose }: CategoryChoiceProps) {
  const reading = useServerData(`shelf-labels:${catalogId}`, () => getMerchantShelfLabels(merchantId, catalogId));
  return (
    <Loaded from={reading} what="the categories">
      {({ shelf_labels }) => {
        if (shelf_labels.length === 0) return <Hint>No product has a category yet.</Hint>;
        // Each outlet names its own.
        const isTwice = (name: string) => shelf_labels.filter((other) => other.name === name).length > 1;
        // The count in isTwice includes the category itself, hence more than 1. Two called
        // 'Drinks' each get their outlet's name in front of the product count; a single 'Bakery'
        // yields false there, which the filter drops, so only its count is shown.
        return (
          <View>
            {shelf_labels.map(({ id, name, store_name, product_count }) => (
              <LinkRow
                key={id}
                label={name}
                hint={[isTwice(name) && store_name, formatCatalogProductCount(product_count)]
                  .filter(Boolean)
                  .join(' · ')}
                onPress={() => onChoose(id)}
              />
            ))}
          </View>
        );
      }}
    </Loaded>
  );
}

/** Of the catalog that the products leave, and of the one that they come into. */
type Currencies = readonly (string | null | undefined)[];

interface PreviewProps {
  currencies: Currencies;
  preview: CatalogTransferResult;
  confirmsStock: boolean;
  onConfirmStock(on: boolean): void;
}

/**
 * Puts the server's answer into words and decides nothing itself; the tick is held by useMove, so
 * that confirm() can send it.
 */
function Preview({ currencies: [from, to], preview, confirmsStock, onConfirmStock }: PreviewProps) {
  // This product_count is the total on the move. An outlet that loses products has a count of its
  // own, renamed to `lost` below so that it does not shadow the total.
  const { product_count, target_catalog, outlets_losing, outlets_gaining, stranded_product_count } = preview;
  const keptFigures = keptFiguresNotice(from, to);
  return (
    <>
      <Label>{`${formatCatalogProductCount(product_count)} to ${target_catalog.name}`}</Label>
      {keptFigures ? <Banner tone="warning">{keptFigures}</Banner> : null}
      {outlets_losing.map(({ id, name, product_count: lost }) => (
        <Hint key={id}>{`${name} stops selling ${formatCatalogProductCount(lost)}.`}</Hint>
      ))}
      {outlets_gaining.map(({ id, name }) => (
        <Hint key={id}>{`${name} starts selling them.`}</Hint>
      ))}
      {outlets_losing.length + outlets_gaining.length === 0 ? (
        <Hint>No outlet sells more or less than before.</Hint>
      ) : null}
      {preview.needs_stock_confirmation ? (
        <CheckRow
          label="Move them all the same"
          hint={`${formatCatalogProductCount(stranded_product_count)} still in stock where they will no longer be sold.`}
          checked={confirmsStock}
          onChange={onConfirmStock}
        />
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({ column: { gap: 12 }, footer: { marginTop: 16 } });
