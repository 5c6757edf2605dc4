import { Redirect } from 'expo-router';
import { MOVEMENTS_ROUTE } from '@/lib/stock/inventory-paths';
import { SUPPLIERS_NEW_HREF } from '@/lib/stock/suppliers';

export const CreateSupplierRedirect = () => <Redirect href={SUPPLIERS_NEW_HREF} />;

export const LegacyTransferListRedirect = () => (
  <Redirect href={{ pathname: MOVEMENTS_ROUTE, params: { type: 'transfers' } }} />
);

export const CreateWarehouseRedirect = () => <Redirect href="/merchant/warehouses/create" />;

export const StoreAssetsRedirect = () => <Redirect href="/merchant/outlet-assets" />;
