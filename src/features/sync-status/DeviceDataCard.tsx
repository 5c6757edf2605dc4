import { useLocalData } from '@/components/data/use-local-data';
import { countOutletRows } from '@/services/device/device-storage/outlet-rows';
import { FactList } from './FactList';
import { SectionCard } from './SectionCard';

const TABLES = ['products', 'customers', 'transactions'];

/** What this device holds of the outlet, with or without a network. */
export function DeviceDataCard({ storeId }: { storeId: string }) {
  const { data: rows } = useLocalData(`outlet-rows:${storeId}`, TABLES, () => countOutletRows(storeId));
  return (
    <SectionCard title="On this device">
      <FactList
        facts={[
          ['Products', rows?.products ?? '…'],
          ['Customers', rows?.customers ?? '…'],
          ['Sales', rows?.sales ?? '…'],
        ]}
      />
    </SectionCard>
  );
}
