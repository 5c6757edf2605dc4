import { createGlobalUnit, getGlobalUnits } from '@/services/catalog/units/global-units';
import { getProductPriceTiers, saveProductPriceTiers } from '@/services/catalog/units/price-tiers';
import {
  getProductUomStack,
  getProductUomStacksLocal,
  mirrorUnitFraction,
  saveProductUomStack,
} from '@/services/catalog/units/unit-stacks';
import { adjustStock } from './server-adjustments';
import {
  cancelTransfer,
  createConsignment,
  createTransfer,
  getStores,
  getTransfer,
  listConsignments,
  listOpenTransfers,
  previewReceiveTransfer,
  receiveConsignment,
  receiveTransfer,
  shipTransfer,
} from './stock-documents';
import { createSupplier, getSuppliers } from './suppliers';
import { createWarehouse, getLocationAvailability, getWarehouses, updateWarehouse } from './warehouses';

/** What the product and warehouse screens do with units, volume prices, warehouse stock and suppliers. */
export const warehouseService = {
  getGlobalUnits,
  createGlobalUnit,
  getProductUomStack,
  getProductUomStacksLocal,
  saveProductUomStack,
  mirrorUnitFraction,
  getProductPriceTiers,
  saveProductPriceTiers,
  adjustStock,
  createSupplier,
  getSuppliers,
  getWarehouses,
  createWarehouse,
  updateWarehouse,
  getLocationAvailability,
  listConsignments,
  createConsignment,
  receiveConsignment,
  getStores,
  listOpenTransfers,
  createTransfer,
  getTransfer,
  shipTransfer,
  previewReceiveTransfer,
  receiveTransfer,
  cancelTransfer,
};
