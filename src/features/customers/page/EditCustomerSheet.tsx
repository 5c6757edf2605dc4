import { useState } from 'react';
import { View } from 'react-native';
import { usePinTownWarning } from '@/components/customers/use-pin-town-warning';
import { useServerData } from '@/components/data';
import { Banner, Button, Sheet, TextField } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { showErrorToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { usePlace } from '@/components/place';
import {
  creditLimitUnavailableHint,
  customerCanHoldCreditLimit,
  parseCreditLimitInput,
  parseTermsDaysInput,
} from '@/lib/customers/credit-limit';
import { CUSTOMER_CONTACT_FIELDS, type CustomerChanges } from '@/lib/customers/customer';
import { getDepartmentLabel } from '@/lib/customers/departments';
import { buildUpdateCustomerInput } from '@/lib/customers/form-input';
import { isInstitutionParty, isPersonParty } from '@/lib/customers/party';
import { formatPhoneForStorage } from '@/lib/customers/phone';
import {
  customerPinCaptureErrorMessage,
  customerPinRequiredForCreate,
  formatCustomerPinLabel,
  missingRequiredCustomerPin,
  optionalCustomerCoordinates,
} from '@/lib/customers/pin';
import { changesSince, isSame } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { type Customer, customerService } from '@/services/customers';
import { fetchDepartments, fetchInstitutions } from '@/services/customers/institutions';
import type { CustomerPage } from '@/services/customers/page';
import { captureCurrentCoordinates } from '@/services/settings/store-location';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { Line, layout } from '../parts';

const formOf = ({ customer, profile }: CustomerPage) => ({
  name: customer.name ?? '',
  phone: customer.phone ?? '',
  email: customer.email ?? '',
  town: customer.town ?? '',
  address: customer.address ?? '',
  notes: customer.notes ?? '',
  institutionId: (isPersonParty(customer) ? customer.employer_institution_id : customer.institution_id) ?? '',
  departmentId: customer.department_id ?? '',
  limit: profile?.limit == null ? '' : String(profile.limit / 100),
  terms: String(profile?.terms ?? ''),
});

type Form = ReturnType<typeof formOf>;

interface EditCustomerSheetProps {
  page: CustomerPage;
  storeId: string;
  mayManageCredit: boolean;
  onClose(): void;
}

export function EditCustomerSheet({ page, storeId, mayManageCredit, onClose }: EditCustomerSheetProps) {
  const { customer } = page;
  const { currencyCode } = useOutletMoney();
  const [opened] = useState(() => formOf(page));
  const [form, setForm] = useState(opened);
  const [openedPin] = useState(() => optionalCustomerCoordinates(customer.latitude, customer.longitude));
  const [pin, setPin] = useState(openedPin);
  const [busy, setBusy] = useState<'pin' | 'save' | null>(null);
  const isInField = useWorkspaceModeStore((state) => state.mode === 'field');
  const pinRequired = page.mode === 'normal' && customerPinRequiredForCreate(page.jobRole, isInField);
  const isBusiness = customer.party_type === 'business';
  const holdsLimit = customerCanHoldCreditLimit({
    isDefault: customer.is_default,
    partyType: customer.party_type,
    phone: form.phone || customer.phone,
    country: usePlace().countryCode,
  });
  const townWarning = usePinTownWarning(storeId, form.town, pin?.latitude, pin?.longitude);
  const change = (fields: Partial<Form>) => setForm((held) => ({ ...held, ...fields }));
  const bound = (field: keyof Form) => ({
    value: form[field],
    onChangeText: (text: string) => change({ [field]: text }),
  });

  async function close() {
    const isTyped = !isSame([form, pin], [opened, openedPin]);
    if (busy !== 'save' && (!isTyped || (await askToDrop('These details aren’t saved yet.')))) onClose();
  }

  async function capturePin() {
    setBusy('pin');
    const fix = await captureCurrentCoordinates().catch((error: unknown) => {
      const message = customerPinCaptureErrorMessage(pinRequired, error);
      if (message) showErrorToast(message);
      else console.log('[CustomerDetailScreen] Location skipped', error);
      return null;
    });
    if (fix) setPin(optionalCustomerCoordinates(fix.latitude, fix.longitude));
    setBusy(null);
  }

  function fieldsOf(typed: Form, place: typeof pin, country: string): CustomerChanges {
    const contact = buildUpdateCustomerInput({
      ...typed,
      phone: typed.phone && formatPhoneForStorage(typed.phone, country),
      pin: place,
      partyType: isPersonParty(customer) ? 'person' : 'institution',
      institution_id: typed.institutionId || null,
      department_id: typed.departmentId || null,
    });
    // An emptied field is meant to go, and would otherwise come back under "Customer updated".
    const fields = { ...Object.fromEntries(CUSTOMER_CONTACT_FIELDS.map((field) => [field, null])), ...contact };
    if (!mayManageCredit || !holdsLimit) return fields;
    const terms = isBusiness && { payment_terms_days: parseTermsDaysInput(typed.terms) };
    return { ...fields, credit_limit_cents: parseCreditLimitInput(typed.limit), ...terms };
  }

  async function save() {
    const refusal = form.name.trim()
      ? missingRequiredCustomerPin(pinRequired, pin?.latitude, pin?.longitude)
      : 'Name is required';
    if (refusal) return showWarningToast(refusal);
    setBusy('save');
    try {
      const country = await customerService.storeCountryCode(storeId);
      const changes = changesSince(fieldsOf(opened, openedPin, country), fieldsOf(form, pin, country));
      await customerService.updateCustomer(customer.id, changes);
      showSuccessToast('Customer updated');
      onClose();
    } catch (error) {
      console.error('[CustomerDetailScreen] Error updating customer:', error);
      showErrorToast(messageOr(error, 'Failed to update customer'));
    }
    setBusy(null);
  }

  const footer = <Button title="Save" loading={busy === 'save'} disabled={busy === 'pin'} onPress={save} />;
  return (
    <Sheet visible scroll title="Edit customer" onClose={close} footer={footer}>
      <View style={layout.stack}>
        <TextField label="Name" {...bound('name')} />
        <TextField label="Phone" inputMode="tel" {...bound('phone')} />
        <TextField label="Email" inputMode="email" autoCapitalize="none" {...bound('email')} />
        <TextField label="Town" {...bound('town')} />
        <TextField label="Address" {...bound('address')} />
        {!isBusiness && <OrganisationFields customer={customer} storeId={storeId} form={form} onChange={change} />}
        {mayManageCredit && holdsLimit && (
          <TextField
            label="Credit limit"
            placeholder="The outlet's usual limit"
            inputMode="decimal"
            {...bound('limit')}
            currency={currencyCode}
          />
        )}
        {mayManageCredit && holdsLimit && isBusiness && (
          <TextField label="Payment terms (days)" inputMode="numeric" {...bound('terms')} />
        )}
        {mayManageCredit && !holdsLimit && <Line look="small">{creditLimitUnavailableHint(customer.party_type)}</Line>}
        <TextField label="Notes" multiline {...bound('notes')} />
        <Line look="small">{pin ? `Pinned at ${formatCustomerPinLabel(pin)}` : 'No location pinned'}</Line>
        {townWarning && <Banner tone="warning">{townWarning}</Banner>}
        <Button title="Use current location" variant="secondary" loading={busy === 'pin'} onPress={capturePin} />
      </View>
    </Sheet>
  );
}

/** Also the one that the customer has and that was deleted since. */
function optionsWith(
  chosenId: string,
  name: string | null | undefined,
  units: readonly { id: string; name: string }[],
) {
  const isGone = chosenId !== '' && !units.some(({ id }) => id === chosenId);
  const all = isGone ? [...units, { id: chosenId, name: name ?? 'Deleted' }] : units;
  return all.map((unit) => ({ value: unit.id, label: unit.name }));
}

interface OrganisationFieldsProps {
  customer: Customer;
  storeId: string;
  form: Form;
  onChange(fields: Partial<Form>): void;
}

function OrganisationFields({ customer, storeId, form, onChange }: OrganisationFieldsProps) {
  const { institutionId, departmentId } = form;
  const institutions = useServerData(storeId, () => fetchInstitutions(storeId)).data ?? [];
  const departments = useServerData(institutionId || null, () => fetchDepartments(institutionId)).data ?? [];
  const none = { value: '', label: 'None' };
  const isClient = isInstitutionParty(customer);
  const institutionName = isClient ? customer.institution_name : customer.employer_institution_name;
  return (
    <>
      {institutions.length > 0 && (
        <FilterSelect
          label={isClient ? 'Institution' : 'Employer'}
          value={institutionId}
          options={[...(isClient ? [] : [none]), ...optionsWith(institutionId, institutionName, institutions)]}
          onChange={(id) => onChange({ institutionId: id, departmentId: '' })}
        />
      )}
      {departments.length > 0 && !isClient && (
        <FilterSelect
          label={getDepartmentLabel(institutions.find(({ id }) => id === institutionId))}
          value={departmentId}
          options={[none, ...optionsWith(departmentId, customer.department_name, departments)]}
          onChange={(id) => onChange({ departmentId: id })}
        />
      )}
    </>
  );
}
