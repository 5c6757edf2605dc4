import { router } from 'expo-router';
import { useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useServerData } from '@/components/data';
import { Button } from '@/components/kit';
import { LinkItem, LinkSection } from '@/components/kit/Links';
import { withinServerWait } from '@/lib/async/server-or-device';
import { STOCK_DOCUMENTS } from '@/services/stock/stock-documents';
import { warehouseService } from '@/services/stock/warehouse-service';
import { canReceiveStock } from '@/services/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { transferPath } from '../warehouse/paths';
import { transferRouteText, transferStateText } from '../warehouse/texts';
import { useStockloom } from '../workspace';

type Transfers = Awaited<ReturnType<typeof warehouseService.listOpenTransfers>>;

const SHOWN_AT_FIRST = 3;

async function listComing(storeId: string): Promise<Transfers> {
  const open = await warehouseService.listOpenTransfers(storeId);
  const coming = open.filter((transfer) => transfer.destination_store_id === storeId);
  // Goods are often there before anybody has marked them as shipped.
  const isShipped = ({ status }: Transfers[number]) => status === 'shipped';
  return [...coming.filter(isShipped), ...coming.filter((transfer) => !isShipped(transfer))];
}

/** Where the server doesn't answer soon, they come later than the form, which then stays. */
export function useComingTransfers() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id);
  const { can } = usePermission();
  return useServerData<Transfers>(
    storeId && canReceiveStock(can) ? storeId : null,
    async (_signal, _later, first) => {
      const coming = listComing(String(storeId));
      await withinServerWait(coming).catch(() => first([]));
      return coming;
    },
    [STOCK_DOCUMENTS],
  );
}

/** They are received on their own page: as a delivery their goods would be booked a second time. */
export function ComingTransfers({ transfers }: { transfers: Transfers }) {
  const { floor } = useStockloom().snapshot;
  const [showsAll, setShowsAll] = useState(false);
  // What waits on the Floor for a van or a warehouse is about to leave.
  const coming = transfers.filter((one) => one.status === 'shipped' || one.source_location_id !== floor?.id);
  const shown = showsAll ? coming : coming.slice(0, SHOWN_AT_FIRST);
  if (coming.length === 0) return null;
  return (
    <LinkSection title="Transfers to this outlet">
      {shown.map((transfer) => (
        <LinkItem
          key={transfer.id}
          icon="swap-horizontal-outline"
          title={`Transfer ${transfer.reference_number ?? ''}`.trim()}
          subtitle={`${transferStateText(transfer.status)} · ${transferRouteText(transfer)}`}
          onPress={() => router.push(transferPath(transfer.id))}
        />
      ))}
      {shown.length < coming.length ? (
        <Button title={`Show all ${coming.length}`} variant="ghost" onPress={() => setShowsAll(true)} />
      ) : null}
    </LinkSection>
  );
}
