import { getProductById } from './local-list';
import { getProduct, getProducts, loadRegisterCatalog, searchProducts } from './reads';
import { getSellOptions } from './sell-options';

export { getProductById, getProductsLocal, readOutletListPriceCents } from './local-list';
export { enrichLocalSellOptions } from './sell-options';

export const productService = {
  getProducts,
  searchProducts,
  getProduct,
  getSellOptions,
  getById: getProductById,
  loadRegisterCatalog,
};
