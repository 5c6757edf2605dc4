import { useLocalSearchParams } from 'expo-router';
import { usePermission } from '@/components/access/use-permission';
import { Text } from '@/components/base/Text';
import { useServerData } from '@/components/data';
import { LinkSection, ScreenLink } from '@/components/kit/Links';
import { previewTransferBalances, transferLineBaseQty, transferMovingQty } from '@/lib/stock/transfer';
import { placeById, qtyAt } from '@/lib/stock/workspace';
import { warehouseService } from '@/services/stock/warehouse-service';
import { canTransferStock, TRANSFER_DENIED_REASON, TRANSFER_OFFLINE_REASON } from '@/services/stock/workspace';
import { ELSEWHERE_ROUTE } from '../warehouse/paths';
import { PrimaryButton, productOptions, useStockloom, useStockloomStyles } from '../workspace';
import { DocumentScreen } from '../workspace/document/DocumentScreen';
import { PostedNotice } from '../workspace/document/PostedNotice';
import { AddLineButton, DocumentFooter } from '../workspace/document/parts';
import { TransferSavedCard, UnfinishedTransferNotice } from './outcomes';
import { TransferLineWell } from './TransferLineWell';
import { TransferPlaces } from './TransferPlaces';
import { type TransferStart, useTransferForm } from './use-transfer-form';

export function TransferScreen() {
  const { productId, fromPlaceId, toPlaceId } = useLocalSearchParams<TransferStart>();
  const start = { productId, fromPlaceId, toPlaceId };
  return <TransferForm key={JSON.stringify(start)} start={start} />;
}

function TransferForm({ start }: { start: TransferStart }) {
  const shared = useStockloomStyles();
  const { productsById, balances, locations } = useStockloom();
  const { can } = usePermission();
  const form = useTransferForm(start);
  const { route, draft, saved, unfinished } = form;
  const { fromPlaceId, toPlaceId } = route;
  const [fromName, toName] = [fromPlaceId, toPlaceId].map((id) => placeById(locations, id)?.name);
  const options = useSourceOptions(fromPlaceId);
  const moving = draft.lines.filter((line) => transferLineBaseQty(line, productsById) > 0);
  const previewOf = (productId: string) =>
    previewTransferBalances({
      moving: transferMovingQty(productId, draft.lines, productsById),
      fromCurrent: qtyAt(balances, productId, fromPlaceId),
      toCurrent: qtyAt(balances, productId, toPlaceId),
    });
  return (
    <DocumentScreen
      title="Transfer Stock"
      subtitle="Between the Floor, warehouses and vans"
      isAllowed={(can) => canTransferStock(can, true)}
      deniedText={TRANSFER_DENIED_REASON}
      news={unfinished?.id ?? saved?.ref ?? form.posted?.placeId}
      isLoading={form.isLoading}
      isSaving={form.isSaving}
      isLost={form.isOwn}
      onDiscard={form.discard}
      offlineText={TRANSFER_OFFLINE_REASON}
      footer={
        <DocumentFooter
          isEmpty={form.isEmpty}
          lines={draft.lines}
          figures={[
            ['From', fromName],
            ['To', toName],
            ['Lines', String(moving.length)],
          ]}
        >
          <PrimaryButton label="Move stock" disabled={form.isEmpty} loading={form.isSaving} onPress={form.save} />
        </DocumentFooter>
      }
    >
      {unfinished ? (
        <UnfinishedTransferNotice
          transfer={unfinished}
          onFinish={form.finishUnfinished}
          onCancel={form.cancelUnfinished}
        />
      ) : null}
      {form.posted ? <PostedNotice posted={form.posted} verb="Moved" onDismiss={form.dismissPosted} /> : null}
      {saved ? <TransferSavedCard note={saved} onDismiss={form.dismissSaved} /> : null}
      <TransferPlaces places={locations} route={route} onChange={form.setRoute} />
      {canTransferStock(can, false) ? <ToAnotherOutlet /> : null}
      <Text role="heading" aria-level={2} style={shared.name}>
        Items to move
      </Text>
      {draft.lines.map((line, index) => (
        <TransferLineWell
          key={line.key}
          line={line}
          number={index + 1}
          product={productsById.get(line.productId)}
          options={options}
          preview={previewOf(line.productId)}
          fromName={fromName}
          toName={toName}
          onChange={draft.change}
          onRemove={draft.remove}
        />
      ))}
      <AddLineButton onPress={draft.add} />
    </DocumentScreen>
  );
}

/** On its own, so that typing a quantity doesn't make the list anew. */
function useSourceOptions(fromPlaceId: string) {
  const { products, balances } = useStockloom();
  return productOptions(products, balances, fromPlaceId);
}

/** A business with one outlet has no use for it. */
function ToAnotherOutlet() {
  const { storeId } = useStockloom();
  const outlets = useServerData(storeId || null, () => warehouseService.getStores());
  if (!outlets.data?.some(({ id }) => id !== storeId)) return null;
  return (
    <LinkSection>
      <ScreenLink
        icon="archive-outline"
        title="To another outlet"
        subtitle="Goods go there through a warehouse"
        href={ELSEWHERE_ROUTE}
      />
    </LinkSection>
  );
}
