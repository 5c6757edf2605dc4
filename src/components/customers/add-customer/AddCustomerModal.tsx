import { router } from 'expo-router';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { Banner, Button, Sheet } from '@/components/kit';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { usePlace } from '@/components/place';
import { isSalesRepJob } from '@/lib/access/job-roles';
import { canManageBusinessCredit } from '@/lib/customers/credit-limit';
import { getDepartmentLabel } from '@/lib/customers/departments';
import { buildCustomerDetailHref } from '@/lib/customers/detail-route';
import { customerOrgFieldCopy } from '@/lib/customers/form-input';
import { customerPinRequiredForCreate } from '@/lib/customers/pin';
import type { Customer } from '@/services/customers';
import { listSalesReps } from '@/services/session/staff/sales-reps';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { ChoiceList, type Picker } from './ChoiceList';
import { CustomerFields } from './CustomerFields';
import { createCustomerForm } from './customer-form';
import { type Draft, isFilledIn } from './draft';

interface AddCustomerModalProps {
  visible: boolean;
  storeId: string;
  /** What the person looked for in vain; the form begins with it. */
  searchedFor?: string;
  closeOnBrowserBack?: boolean;
  onClose(): void;
  /** The form has led to a page, which must not open under whatever the form lies over. */
  onLeave?(): void;
  /** `existing`: the number's holder was chosen, and nobody added. */
  onSuccess(customer: Customer, options?: { existing: true }): void;
}

/** Adds a customer to the outlet, also offline. Closed, it forgets everything. */
export function AddCustomerModal(props: AddCustomerModalProps) {
  return props.visible ? <OpenForm key={props.storeId} {...props} /> : null;
}

function titleOf(picker: Picker | null, { partyType, institution }: Draft): string {
  if (picker === 'institution') return customerOrgFieldCopy(partyType).label;
  if (picker === 'dept') return `Select ${getDepartmentLabel(institution)}`;
  return picker === 'rep' ? 'Assign Sales Rep' : 'Add Customer';
}

function OpenForm({ storeId, searchedFor, closeOnBrowserBack, onClose, onLeave, onSuccess }: AddCustomerModalProps) {
  const userId = useAuthStore((state) => state.user?.id);
  const isField = useWorkspaceModeStore((state) => state.mode === 'field');
  const { role, gateRole, can } = usePermission(storeId);
  const { data: salesReps = [] } = useLocalData(storeId || null, ['store_members'], () => listSalesReps(storeId));
  const { countryCode } = usePlace();
  const [form] = useState(() => createCustomerForm({ storeId, userId, isField, countryCode, searchedFor }));
  const draft = useStore(form.draft);
  const [picker, setPicker] = useState<Picker | null>(null);
  const [showsMore, setShowsMore] = useState(false);
  useEffect(() => form.open(), [form]);

  const mayManageCredit = canManageBusinessCredit(gateRole, can('customers', 'update'));
  const finish = (customer: Customer | null, options?: { existing: true }) => {
    if (!customer) return;
    onSuccess(customer, options);
    onClose();
  };
  const openExisting = async (id: string) => {
    const customer = await form.openExisting(id);
    if (!customer || customer.is_active) return finish(customer, { existing: true });
    // Nobody is sold to by the way who was switched off on purpose.
    onClose();
    onLeave?.();
    router.push(buildCustomerDetailHref(id));
  };
  const save = async () => finish(await form.save({ role, mayManageCredit }));
  const leave = () => {
    if (picker) setPicker(null);
    else if (!draft.isSaving) onClose();
  };
  const dismiss = async () => {
    const isAsked = !picker && !draft.isSaving && isFilledIn(draft, form.draft.getInitialState());
    if (!isAsked || (await askToDrop('This customer isn’t saved yet.'))) leave();
  };

  const footer = (
    <View style={styles.footer}>
      {draft.formError && !picker ? <Banner tone="danger">{draft.formError}</Banner> : null}
      <View style={styles.buttons}>
        <Button
          variant="outline"
          title={picker ? 'Back' : 'Cancel'}
          disabled={draft.isSaving}
          onPress={leave}
          style={styles.grows}
        />
        {picker ? null : <Button title="Save customer" loading={draft.isSaving} onPress={save} style={styles.grows} />}
      </View>
    </View>
  );
  return (
    <Sheet
      visible
      scroll
      title={titleOf(picker, draft)}
      footer={footer}
      onClose={dismiss}
      closeOnBrowserBack={closeOnBrowserBack}
    >
      {picker ? (
        <ChoiceList
          picker={picker}
          storeId={storeId}
          draft={draft}
          salesReps={salesReps}
          onChoose={(change) => {
            form.draft.setState(change);
            setPicker(null);
          }}
        />
      ) : (
        <CustomerFields
          form={form}
          draft={draft}
          storeId={storeId}
          isPinRequired={customerPinRequiredForCreate(role, isField)}
          mayManageCredit={mayManageCredit}
          maySwitchOn={can('customers', 'update') && !isSalesRepJob(role)}
          mayAssignOwner={role !== null && !isSalesRepJob(role) && salesReps.length > 0}
          showsMore={showsMore}
          onShowMore={() => setShowsMore(true)}
          onPick={setPicker}
          onOpenExisting={openExisting}
          onSubmit={save}
        />
      )}
    </Sheet>
  );
}

const styles = StyleSheet.create({
  footer: { gap: 8, paddingTop: 12 },
  buttons: { flexDirection: 'row', gap: 12 },
  grows: { flex: 1 },
});
