// What the server knows of the organisation as a whole. Each call fails with an `ApiError`.

export { listMyMerchants } from '@/services/access/merchants/my-merchants';
export * from './business-profile';
export * from './catalog-detail';
export * from './catalog-products';
export * from './catalogs';
export * from './outlet-assets';
export * from './outlet-listings';
export * from './overview';
export * from './price-update';
export * from './product-resets';
export * from './product-units';
export * from './suppliers';
export * from './team';
export * from './warehouses';
