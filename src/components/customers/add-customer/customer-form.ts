import { createStore } from 'zustand';
import { showInfo } from '@/components/overlays/alerts';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { resolveAddCustomerCreateError, SAME_OUTLET_PHONE_MESSAGE } from '@/lib/customers/add-customer';
import { institutionRequiredForCreate } from '@/lib/customers/form-input';
import {
  canSaveCustomerWithoutPin,
  customerPinCaptureErrorMessage,
  customerPinRequiredForCreate,
  missingRequiredCustomerPin,
  optionalCustomerCoordinates,
} from '@/lib/customers/pin';
import { LocationCaptureError } from '@/platform/location';
import { type Customer, customerService, type OwnerMatch } from '@/services/customers';
import { loadWorkspaceJobRole } from '@/services/session/landing';
import { captureCurrentCoordinates } from '@/services/settings/store-location';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { type Draft, inputOf, newDraft, phoneLengthError } from './draft';
import { createPhoneCheck } from './phone-check';

export interface FormSetting {
  storeId: string;
  userId: string | undefined;
  isField: boolean;
  countryCode?: string | null;
  searchedFor?: string;
}

export interface Viewer {
  /** Null until it has been read. */
  role: string | null;
  mayManageCredit: boolean;
}

export type CustomerForm = ReturnType<typeof createCustomerForm>;

/** One opening of the form: what is typed, and what the form does about it. */
export function createCustomerForm({ storeId, userId, isField, countryCode, searchedFor }: FormSetting) {
  const draft = createStore<Draft>(() => newDraft(isField, countryCode, searchedFor));
  const { getState: get, setState: set } = draft;
  let isOpen = true;
  const checkPhone = createPhoneCheck(draft, storeId, () => isOpen);

  function refuse(message: string, at: 'formError' | 'phoneError' = 'formError'): null {
    set({ [at]: message });
    showErrorToast(message);
    return null;
  }

  function lookUpPhone(): Promise<unknown> {
    return checkPhone('change').catch((error) => console.warn('[AddCustomerModal] Phone lookup failed', error));
  }

  /** What was found out about a number holds only for that number and that kind of customer. */
  function identify(change: Partial<Pick<Draft, 'phoneText' | 'partyType'>>): Promise<unknown> {
    set({ ...change, phoneError: null, formError: null, phoneMatches: [] });
    return lookUpPhone();
  }

  async function searchOwners(ownerName: string): Promise<void> {
    set({ ownerName, pickedOwner: null });
    const ownerMatches = await customerService.searchOutletPersonOwners(storeId, ownerName).catch(() => []);
    if (get().ownerName === ownerName && !get().pickedOwner) set({ ownerMatches });
  }

  function pickOwner(owner: OwnerMatch): void {
    set({ pickedOwner: owner, ownerName: owner.name, ownerMatches: [] });
    if (!get().phoneText && owner.phone) void identify({ phoneText: owner.phone });
  }

  async function capturePin(isRequired: boolean): Promise<void> {
    set({ isLocating: true });
    try {
      const { latitude, longitude } = await captureCurrentCoordinates();
      const pin = optionalCustomerCoordinates(latitude, longitude);
      if (!pin) throw new LocationCaptureError();
      set({ pin, isLocating: false, formError: null });
    } catch (error) {
      set({ pin: null, isLocating: false });
      const message = customerPinCaptureErrorMessage(isRequired, error);
      if (message && isOpen) refuse(message);
      else console.warn('[AddCustomerModal] Location skipped', error);
    }
  }

  async function openExisting(customerId: string): Promise<Customer | null> {
    const customer = await customerService.getCustomerById(customerId).catch((error) => {
      console.error('[AddCustomerModal] Could not open existing customer:', error);
      return null;
    });
    if (!customer) showErrorToast('That customer could not be opened. Try searching for them.');
    return customer;
  }

  async function create(viewer: Viewer): Promise<Customer | null> {
    const role = viewer.role ?? (await loadWorkspaceJobRole({ storeId, userId }));
    const { address, town, pin } = get();
    const needsPin = customerPinRequiredForCreate(role, isField) && !canSaveCustomerWithoutPin(address, town);
    const missingPin = missingRequiredCustomerPin(needsPin, pin?.latitude, pin?.longitude);
    if (missingPin) return refuse(missingPin);

    const phone = await checkPhone('save');
    if (phone.kind === 'duplicate') return refuse(SAME_OUTLET_PHONE_MESSAGE);
    if (phone.kind !== 'ready') return null;
    if (!get().name.trim()) return refuse('Customer name is required');

    const { mayManageCredit } = viewer;
    const customer = await customerService.createCustomer(
      inputOf(get(), { storeId, userId, role, mayManageCredit }, phone.profileId),
    );
    showSuccessToast('Customer saved');
    return customer;
  }

  function explain(error: unknown): null {
    console.error('[AddCustomerModal] Error creating customer:', error);
    const failure = resolveAddCustomerCreateError(error, useSyncAttentionStore.getState().reason);
    if (failure.kind !== 'read_only') return refuse(failure.message);
    set({ formError: failure.copy.message });
    showInfo(failure.alertTitle, failure.alertMessage);
    return null;
  }

  /** Null when nobody was saved; the form has said why. */
  async function save(viewer: Viewer): Promise<Customer | null> {
    if (get().isSaving) return null;
    set({ formError: null });
    const wrongLength = phoneLengthError(get());
    if (wrongLength) return refuse(wrongLength, 'phoneError');
    if (institutionRequiredForCreate(get().partyType, get().institution?.id)) {
      return refuse('Select a business client for institution customers');
    }
    set({ isSaving: true });
    const customer = await create(viewer).catch(explain);
    set({ isSaving: false });
    return customer;
  }

  /** The returned function ends the opening: no question is asked after it. */
  function open(): () => void {
    isOpen = true;
    void lookUpPhone();
    return () => {
      isOpen = false;
    };
  }

  return { draft, open, identify, searchOwners, pickOwner, capturePin, openExisting, save };
}
