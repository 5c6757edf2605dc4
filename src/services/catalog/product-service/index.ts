import { deleteProduct } from './delete';
import { findSimilarStoreProducts, listIntakeCatalogKeys } from './duplicates';
import { findProductByBarcode, findProductBySku, resolveCreateIdentifiers } from './identifiers';
import { getProductById } from './local-list';
import { getProduct, getProducts, loadRegisterCatalog, searchProducts } from './reads';
import { seedSampleProducts } from './samples';
import { getSellOptions } from './sell-options';
import { toggleActiveStatus, updateProduct } from './update';

export {
  getProductById,
  getProductsLocal,
  holdsMoreProductsThan,
  readOutletListPriceCents,
  readOutletProducts,
} from './local-list';
export { hydrateProductSyncQueuePayload, repairProductPushPayload } from './product-row';
export { enrichLocalSellOptions } from './sell-options';

/** `createProduct` also moves stock, and so stands in `services/stock/new-product`. */
export const productService = {
  getProducts,
  searchProducts,
  getProduct,
  getSellOptions,
  getById: getProductById,
  loadRegisterCatalog,
  findProductByBarcode,
  findProductBySku,
  findSimilarStoreProducts,
  listIntakeCatalogKeys,
  resolveCreateIdentifiers,
  update: updateProduct,
  toggleActiveStatus,
  deleteProduct,
  seedSampleProducts,
};
