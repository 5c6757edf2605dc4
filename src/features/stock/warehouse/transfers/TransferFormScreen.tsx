import { router } from 'expo-router';
import { Text } from '@/components/base/Text';
import { useServerData } from '@/components/data';
import { useAttempt } from '@/components/data/use-attempt';
import { Banner, Button, TextField } from '@/components/kit';
import { showError } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import {
  flattenTransferLines,
  outletTransferProblem,
  previewTransferBalances,
  transferLineBaseQty,
  transferMovingQty,
} from '@/lib/stock/transfer';
import {
  afterPosted,
  type DraftLine,
  emptyDraftLine,
  inOnlyPack,
  inWarehouseUnits,
  isFilled,
  type PostedBefore,
  placeById,
  primaryReceiveUom,
  qtyAt,
} from '@/lib/stock/workspace';
import { warehouseService } from '@/services/stock/warehouse-service';
import {
  canTransferStock,
  createOutletTransfer,
  TRANSFER_DENIED_REASON,
  TRANSFER_OFFLINE_REASON,
  writeKeptDocuments,
} from '@/services/stock/workspace';
import { TransferLineWell } from '../../transfer/TransferLineWell';
import {
  PrimaryButton,
  placeOptions,
  productOptions,
  SearchableSelect,
  StockloomProvider,
  useStockloom,
  useStockloomStyles,
} from '../../workspace';
import { DocumentScreen } from '../../workspace/document/DocumentScreen';
import { HeadField, HeadFields } from '../../workspace/document/head-fields';
import { useDraftLines } from '../../workspace/document/hooks';
import { PostedNotice } from '../../workspace/document/PostedNotice';
import { AddLineButton, DocumentFooter } from '../../workspace/document/parts';
import { useAskedFor } from '../../workspace/document/use-asked-for';
import { keyOfDocument, useKeptDocument } from '../../workspace/document/use-kept-document';
import { useLineScanner } from '../../workspace/document/use-line-scanner';
import { useScannedProduct } from '../../workspace/document/use-scanned-product';
import { WAREHOUSE_ROUTE } from '../paths';
import { useWarehouse } from '../use-warehouse';

export function TransferFormScreen() {
  return (
    <StockloomProvider>
      <TransferForm />
    </StockloomProvider>
  );
}

interface OutletTransfer {
  route: { fromPlaceId: string; toStoreId: string; notes: string };
  /** One pack each. */
  lines: readonly DraftLine[];
  key: string | null;
  posted?: PostedBefore | null;
}

const beginTransfer = (): OutletTransfer => ({
  route: { fromPlaceId: '', toStoreId: '', notes: '' },
  lines: [emptyDraftLine()],
  key: null,
});

function useOutletTransferForm() {
  const { storeId, locations, floor, productsById, balances, run, hydrate } = useStockloom();
  const { warehouse: usual, isLoading: isChoosing } = useWarehouse();
  const outlets = useServerData(storeId || null, () => warehouseService.getStores());
  const document = useKeptDocument('outlet-transfer', beginTransfer);
  const { route: chosen, lines, posted } = document.content;
  const attempt = useAttempt(keyOfDocument(document));
  const filled = lines.filter(isFilled).length;
  const isLoading = document.isLoading || isChoosing;

  const warehouses = locations.filter((place) => place.locationType === 'warehouse');
  const from = placeById(warehouses, chosen.fromPlaceId || usual?.id);
  const fromPlaceId = from?.id ?? '';
  // What is typed belongs to the place for which it was typed, whatever is looked at later.
  const inPlace = (route: typeof chosen) => ({ ...route, fromPlaceId: route.fromPlaceId || fromPlaceId });
  const draft = useDraftLines(
    {
      content: document.content,
      edit: (change) => document.edit((now) => ({ ...change(now), route: inPlace(now.route) })),
    },
    emptyDraftLine,
  );
  const change = (edit: Partial<typeof chosen>) =>
    document.edit(({ route }) => ({ route: { ...inPlace(route), ...edit } }));
  const toStoreId = chosen.toStoreId || storeId;
  const outlet = outlets.data?.find(({ id }) => id === toStoreId);
  const toPlaceId = outlet?.floor_location_id ?? (toStoreId === storeId ? floor?.id : undefined);

  const submit = async () => {
    const problem = outletTransferProblem({ fromPlaceId, toStoreId, lines }, productsById, balances);
    if (problem) return showError(problem.title, problem.message);
    if (!toPlaceId)
      return showError('Validation', 'Destination store has no retail floor location yet. Sync and try again.');
    const goods = flattenTransferLines(lines, productsById);
    const content = { fromPlaceId, toPlaceId, toStoreId, notes: chosen.notes, lines: goods };
    const result = await attempt(async (idempotencyKey) => {
      await writeKeptDocuments();
      return run((context, snapshot) => createOutletTransfer(context, snapshot, { ...content, idempotencyKey }));
    });
    if (!result.ok) {
      const { posted: shipped, reason } = result;
      if (!shipped) return showError('Failed to create transfer', reason);
      // A colleague has shipped what the first save made.
      return document.change(() => afterPosted(goods, shipped, productsById, inWarehouseUnits));
    }
    // Left at once: on a form that is still filled it could be sent again.
    document.clear();
    showSuccessToast(`Transfer created: ${from?.name ?? 'Warehouse'} → ${outlet?.name ?? 'Store'} · Retail Floor`);
    router.dismissTo(WAREHOUSE_ROUTE);
  };

  const scan = useScannedProduct({ ...document, isLoading }, (product) =>
    draft.scan(product.id, primaryReceiveUom(inWarehouseUnits(product)).id),
  );
  useAskedFor(hydrate === 'ready' && !isLoading && !document.isSaving, ({ placeId }) => {
    const asked = placeById(warehouses, placeId);
    if (!asked || asked === from) return;
    const places = { here: `From ${from?.name ?? 'another warehouse'}`, next: `Sending from ${asked.name}` };
    void document.giveWay('transfer', filled, places, () => change({ fromPlaceId: asked.id }));
  });

  return {
    ...{ outlets, draft, warehouses, from, fromPlaceId, toStoreId, posted, isLoading, change },
    isSaving: document.isSaving,
    isEmpty: filled === 0,
    discard: filled > 0 && (() => document.discard('transfer', filled)),
    scan: (code: string) => scan(code, (text) => showError('Not Found', text)),
    dismissPosted: () => document.edit(() => ({ posted: null })),
    notes: chosen.notes,
    /** Known only at this outlet. */
    toPlace: toStoreId === storeId ? floor : null,
    submit: () => document.once(submit),
  };
}

function TransferForm() {
  const shared = useStockloomStyles();
  const form = useOutletTransferForm();
  const { products, productsById, balances } = useStockloom();
  const { draft, from, fromPlaceId, toPlace, outlets } = form;
  const options = productOptions(products, balances, fromPlaceId, 'in warehouse');
  const scanner = useLineScanner(form.scan);
  const moving = draft.lines.filter((line) => transferLineBaseQty(line, productsById) > 0);
  const previewOf = ({ productId }: DraftLine) =>
    previewTransferBalances({
      moving: transferMovingQty(productId, draft.lines, productsById),
      fromCurrent: qtyAt(balances, productId, fromPlaceId),
      toCurrent: toPlace ? qtyAt(balances, productId, toPlace.id) : 0,
    });
  return (
    <DocumentScreen
      title="Send to an outlet"
      subtitle="From a warehouse to a shop’s floor"
      actions={[scanner.action]}
      isAllowed={(can) => canTransferStock(can, false)}
      deniedText={TRANSFER_DENIED_REASON}
      offlineText={TRANSFER_OFFLINE_REASON}
      isLoading={form.isLoading}
      isSaving={form.isSaving}
      onDiscard={form.discard}
      footer={
        <DocumentFooter
          isEmpty={form.isEmpty}
          figures={[
            ['From', from?.name],
            ['Lines', String(moving.length)],
          ]}
        >
          <PrimaryButton
            label="Create transfer"
            disabled={form.isEmpty}
            loading={form.isSaving}
            onPress={form.submit}
          />
        </DocumentFooter>
      }
    >
      {outlets.status === 'failed' ? (
        <Banner tone="danger" title="Failed to load initial data">
          <Button size="sm" variant="outline" title="Try again" onPress={outlets.retry} />
        </Banner>
      ) : null}
      {form.posted ? <PostedNotice posted={form.posted} verb="Sent" onDismiss={form.dismissPosted} /> : null}
      <Ends form={form} />
      <Text role="heading" aria-level={2} style={shared.name}>
        Items to send
      </Text>
      {draft.lines.map((line, index) => {
        const product = productsById.get(line.productId);
        return (
          <TransferLineWell
            key={line.key}
            line={line}
            number={index + 1}
            product={product && inWarehouseUnits(product)}
            options={options}
            preview={previewOf(line)}
            fromName={from?.name}
            toName={toPlace?.name}
            toPack={inOnlyPack}
            onChange={draft.change}
            onRemove={draft.remove}
          />
        );
      })}
      <AddLineButton onPress={draft.add} />
      {scanner.sheet}
    </DocumentScreen>
  );
}

function Ends({ form }: { form: ReturnType<typeof useOutletTransferForm> }) {
  return (
    <HeadFields>
      <HeadField label="From" minWidth={260}>
        <SearchableSelect
          accessibilityLabel="Source warehouse"
          placeholder="Select warehouse"
          searchPlaceholder="Search warehouse"
          emptyText="No warehouse serves this outlet"
          value={form.fromPlaceId}
          options={placeOptions(form.warehouses)}
          onChange={(fromPlaceId) => form.change({ fromPlaceId })}
        />
      </HeadField>
      <HeadField label="To the floor of" minWidth={260}>
        <SearchableSelect
          accessibilityLabel="Destination outlet"
          placeholder="Select outlet"
          searchPlaceholder="Search outlet"
          emptyText="Connect to see your outlets"
          value={form.toStoreId}
          options={(form.outlets.data ?? []).map(({ id, name }) => ({ id, label: name }))}
          onChange={(toStoreId) => form.change({ toStoreId })}
        />
      </HeadField>
      <HeadField label="Notes" minWidth="row">
        <TextField
          accessibilityLabel="Notes"
          placeholder="Optional"
          maxLength={300}
          value={form.notes}
          onChangeText={(notes) => form.change({ notes })}
        />
      </HeadField>
    </HeadFields>
  );
}
