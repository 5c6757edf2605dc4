import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useLocalData } from '@/components/data';
import { FilterChip } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { deliverLaterLockedByHub } from '@/lib/checkout/tender-steps';
import { getFloorLocationId } from '@/services/stock';
import { useCartStore } from '@/stores/cart/cart-store';
import { defaultToFloor, readWarehouses } from './fulfil-from';
import type { RegisterSale } from './use-register-sale-flow';

/** Whether the goods leave now or are delivered later, and then from where. */
export function SaleFulfilmentSection({ sale }: { sale: RegisterSale }) {
  const storeId = sale.selectedStore?.id ?? '';
  const sourceId = useCartStore((cart) => cart.checkout.fulfillSourceLocationId);
  const setCheckout = useCartStore((cart) => cart.setCheckout);
  const isLocked = deliverLaterLockedByHub(sale);
  const seesWarehouses = !sale.isFieldWorkspace || isLocked;
  const places = useLocalData(storeId ? `${storeId}:${seesWarehouses}` : null, ['inventory_locations'], async () => ({
    floorId: await getFloorLocationId(storeId),
    warehouses: seesWarehouses ? await readWarehouses(storeId) : [],
  }));
  useEffect(() => {
    if (storeId) void defaultToFloor(storeId);
  }, [storeId]);

  const { floorId = null, warehouses = [] } = places.data ?? {};
  const deliversLater = sale.fulfillmentMode === 'deliver_later';
  const fromFloor = { fulfillSourceType: 'floor', fulfillSourceLocationId: floorId } as const;
  const warehouse = warehouses.find(({ id }) => id === sourceId);
  return (
    <View style={styles.section}>
      <FilterChip
        label="Take now"
        iconName="bag-handle-outline"
        selected={!deliversLater}
        disabled={isLocked}
        onPress={() => setCheckout({ fulfillmentMode: 'take_now', ...fromFloor })}
      />
      <FilterChip
        label="Deliver later"
        iconName="cube-outline"
        selected={deliversLater}
        onPress={() => setCheckout({ fulfillmentMode: 'deliver_later' })}
      />
      {deliversLater && warehouses.length > 0 ? (
        <FilterSelect
          label="Fulfil from"
          value={warehouse?.id ?? ''}
          options={[
            { value: '', label: 'Outlet floor' },
            ...warehouses.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          onChange={(id) =>
            setCheckout(id ? { fulfillSourceType: 'warehouse', fulfillSourceLocationId: id } : fromFloor)
          }
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ section: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 } });
