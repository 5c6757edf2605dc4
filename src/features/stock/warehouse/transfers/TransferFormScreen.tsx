import { router } from 'expo-router';
import { useState } from 'react';
import { Text } from '@/components/base/Text';
import { useServerData } from '@/components/data';
import { Banner, Button, TextField } from '@/components/kit';
import { showError } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { useRouteText } from '@/components/stock/use-route-text';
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
import { type KeptContent, useKeptDocument, useLeadingPage } from '../../workspace/document/use-kept-document';
import { useLineScanner } from '../../workspace/document/use-line-scanner';
import { useScannedProduct } from '../../workspace/document/use-scanned-product';
import { ELSEWHERE, WAREHOUSE_ROUTE } from '../paths';
import { useWarehouse } from '../use-warehouse';

export function TransferFormScreen() {
  return (
    <StockloomProvider>
      <TransferForm />
    </StockloomProvider>
  );
}

interface OutletTransfer extends KeptContent {
  notes: string;
  /** Until an outlet is chosen, it goes to another than one’s own. */
  isForOther?: boolean;
}

function useOutletTransferForm() {
  const { storeId, locations, floor, productsById, balances, run, hydrate } = useStockloom();
  const { warehouse, isLoading: isChoosing } = useWarehouse();
  const outlets = useServerData(storeId || null, () => warehouseService.getStores());
  const leadsToOther = useRouteText('toId') === ELSEWHERE;
  const [isFromWarehouse, setFromWarehouse] = useState(false);
  const warehouses = locations.filter((place) => place.locationType === 'warehouse');
  const document = useKeptDocument<OutletTransfer>({
    kind: 'outlet-transfer',
    begin: () => ({ notes: '', lines: [emptyDraftLine()], key: null }),
    page: warehouse,
    hasText: ({ notes }) => notes !== '',
  });
  const { place, lines, notes, posted, isForOther = false } = document.content;
  const isLoading = document.isLoading || isChoosing;
  const from = placeById(warehouses, place?.id);
  const fromPlaceId = from?.id ?? '';
  const draft = useDraftLines(document, emptyDraftLine);
  const others = outlets.data?.filter(({ id }) => id !== storeId) ?? [];
  const onlyOther = others.length === 1 ? others[0]?.id : undefined;
  const toStoreId = place?.toId || (isForOther ? (onlyOther ?? '') : storeId);
  const outlet = outlets.data?.find(({ id }) => id === toStoreId);
  const toPlaceId = outlet?.floor_location_id ?? (toStoreId === storeId ? floor?.id : undefined);

  const submit = async () => {
    const problem = outletTransferProblem({ fromPlaceId, toStoreId, lines }, productsById, balances);
    if (problem) return showError(problem.title, problem.message);
    if (!toPlaceId)
      return showError('Validation', 'Destination store has no retail floor location yet. Sync and try again.');
    const goods = flattenTransferLines(lines, productsById);
    const content = { fromPlaceId, toPlaceId, toStoreId, notes, lines: goods };
    const result = await document.attempt((idempotencyKey) =>
      run((context, snapshot) => createOutletTransfer(context, snapshot, { ...content, idempotencyKey })),
    );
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
  useLeadingPage(document, {
    isReady: hydrate === 'ready' && !isLoading,
    places: warehouses,
    words: ['transfer', `From ${from?.name ?? 'another warehouse'}`, 'Sending from'],
    begin: async () => {
      setFromWarehouse(!leadsToOther);
      // What is typed keeps its outlet. A warehouse's page leads to one's own again.
      const isNew = leadsToOther
        ? toStoreId === storeId && (await document.giveWay('transfer', 'To this outlet', 'Sending to another outlet'))
        : isForOther && document.isEmpty;
      if (isNew)
        document.edit(({ place }) => ({ isForOther: leadsToOther, place: place && { ...place, toId: undefined } }));
    },
  });

  return {
    ...document,
    ...{ outlets, draft, warehouses, from, fromPlaceId, toStoreId, posted, isLoading, notes },
    discard:
      !document.isEmpty &&
      (async () => {
        // Who begins anew there still sends to another outlet, unless a warehouse's page led here since.
        if ((await document.discard('transfer')) && !isFromWarehouse) document.change(() => ({ isForOther }));
      }),
    scan: (code: string) => scan(code, (text) => showError('Not Found', text)),
    changeNotes: (notes: string) => document.edit(() => ({ notes })),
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
          lines={draft.lines}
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
          onChange={(id) => form.choose({ id })}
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
          onChange={(toId) => form.choose({ toId })}
        />
      </HeadField>
      <HeadField label="Notes" minWidth="row">
        <TextField
          accessibilityLabel="Notes"
          placeholder="Optional"
          maxLength={300}
          value={form.notes}
          onChangeText={form.changeNotes}
        />
      </HeadField>
    </HeadFields>
  );
}
