import { useLocalData, useServerData } from '@/components/data';
import type { GlobalUnitChoice } from '@/lib/catalog/unit-editing/unit-choices';
import { loadDeviceUnitCatalog, loadGlobalUnitCatalog } from '@/services/catalog/units/global-units';

/** The units to choose from. This device's stand in until the server has answered, which nobody should wait for. */
export function useUnitPool(): GlobalUnitChoice[] {
  const onDevice = useLocalData('device-units', ['global_units'], loadDeviceUnitCatalog).data;
  return (
    useServerData<GlobalUnitChoice[]>('shared-units', (_, later) => loadGlobalUnitCatalog(later)).data ?? onDevice ?? []
  );
}
