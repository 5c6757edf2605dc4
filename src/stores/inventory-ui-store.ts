// No caller yet.

import { create } from 'zustand';

interface InventoryUIState {
  addProductModalVisible: boolean;
  searchModalVisible: boolean;
  openAddProductModal(): void;
  closeAddProductModal(): void;
  openSearchModal(): void;
  closeSearchModal(): void;
}

/** Lets a header open a sheet of the inventory screen below it. */
export const useInventoryUIStore = create<InventoryUIState>()((set) => ({
  addProductModalVisible: false,
  searchModalVisible: false,
  openAddProductModal: () => set({ addProductModalVisible: true }),
  closeAddProductModal: () => set({ addProductModalVisible: false }),
  openSearchModal: () => set({ searchModalVisible: true }),
  closeSearchModal: () => set({ searchModalVisible: false }),
}));
