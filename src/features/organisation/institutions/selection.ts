/*
 * Keeps the marked institution and department in one store that is written to secure storage as
 * JSON and read back after a restart. What is stored is a copy of each row as it was when marked,
 * not a live link to the server's data.
 */
import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { secureStorage } from '@/lib/access/secure-storage';
import type { BuyerDepartment, BuyerInstitution } from '@/services/customers/institution-desk';

interface InstitutionSelection {
  selectedInstitution: BuyerInstitution | null;
  selectedDepartment: BuyerDepartment | null;
  isLoading: boolean;
  error: string | null;
  setSelectedInstitution(institution: BuyerInstitution | null): void;
  setSelectedDepartment(department: BuyerDepartment | null): void;
  clearSelection(): void;
}

/** The institution that somebody marked, over restarts too. */
export const useInstitutionStore = create<InstitutionSelection>()(
  persist(
    (set) => ({
      selectedInstitution: null,
      selectedDepartment: null,
      isLoading: false,
      error: null,
      // Any call drops the department, even one with the same institution, so that a department is
      // never left beside an institution it wasn't chosen under.
      setSelectedInstitution: (selectedInstitution) => set({ selectedInstitution, selectedDepartment: null }),
      setSelectedDepartment: (selectedDepartment) => set({ selectedDepartment }),
      clearSelection: () => set({ selectedInstitution: null, selectedDepartment: null }),
    }),
    { name: 'institution-storage', storage: createJSONStorage(() => secureStorage) },
  ),
);
