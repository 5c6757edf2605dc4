/*
 * Draws the six steps of the outlet wizard from one view object. Steps show the draft and report
 * presses through the view's callbacks; the parent changes the draft and passes a new view down,
 * so no state is held here. The first step sums up what is still needed and the last what was
 * chosen, both as rows that lead to the step concerned. The steps between share one option card
 * for catalogs, warehouses and suppliers. Data that couldn't be read is kept apart from data that
 * is empty, as the first gets a retry or a note and the second a hint.
 */
import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { AssignedStoresDisclosure } from '@/components/organisation/AssignedStoresDisclosure';
import {
  DemoCard,
  type DemoPillTone,
  DemoSectionHeader,
  DemoStatusPill,
  DemoToggleRow,
  demoHub,
} from '@/components/organisation/form';
import type { OutletForm, OutletPaymentOption } from '@/lib/organisation/outlet-form';
import {
  type CatalogCount,
  canOpenWizardStep,
  catalogCountLine,
  enabledPaymentLabels,
  fulfillmentSummary,
  productSampleLine,
  sharedBindingNote,
  shippingSummary,
  type WizardCatalog,
  type WizardSelection,
  type WizardStep,
  type WizardSupplier,
  type WizardWarehouse,
  wizardCatalogChoices,
  wizardReviewRows,
} from '@/lib/organisation/outlet-wizard';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { DeliveryPricing } from '../DeliveryPricing';
import { Hint, NotRead, QuietButton } from '../fields';

/** What the wizard's steps draw. They change nothing themselves. */
export interface WizardView {
  outletName: string;
  outletCode: string;
  form: OutletForm;
  /**
   * The same selection as the step checks use, with fuller options: the steps also draw names,
   * codes, addresses and assigned stores.
   */
  selection: Omit<WizardSelection, 'catalogs' | 'warehouses'> & {
    catalogs: readonly WizardCatalog[];
    warehouses: readonly WizardWarehouse[];
  };
  /** Null for what couldn't be read, which is neither shown as a default nor saved. */
  suppliers: readonly WizardSupplier[] | null;
  supplierIds: readonly string[];
  /**
   * An empty list means there are no tenders to offer; null means they couldn't be read.
   */
  posPayments: readonly OutletPaymentOption[] | null;
  /**
   * A flag, not a null, because the shipping values sit within the form, which is there either
   * way.
   */
  isShippingRead: boolean;
  /** By catalog. */
  counts: Readonly<Record<string, CatalogCount>>;
  /**
   * While true, the count line is told that the figures aren't final.
   */
  isCounting: boolean;
  /** Of the chosen catalog. */
  products: { state: 'loading' | 'failed' | 'ready'; count: number; names: readonly string[] };
  onStepChange: (step: WizardStep) => void;
  /**
   * Takes only the fields that change, such as `{ catalogId }`.
   */
  onFormChange: (form: Partial<OutletForm>) => void;
  onToggleWarehouse: (id: string) => void;
  onToggleSupplier: (id: string) => void;
  onPosPaymentToggle: (id: string) => void;
  onRetry: () => void;
  /** What was chosen so far stays. */
  onReadAgain: () => void;
  /** Missing without the right to, or without a screen for it. */
  onAdd?: () => void;
  onImport?: () => void;
  onCreateCatalog?: () => void;
  onCreateWarehouse?: () => void;
  onCreateSupplier?: () => void;
}

/**
 * One card for a single choice and for several: the role tells a screen reader which it is, while
 * the icon looks the same for both.
 */
interface OptionProps {
  role: 'radio' | 'checkbox';
  title: string;
  /**
   * Null or empty lines are skipped. The text of a line is its key, so the lines of one option
   * have to differ.
   */
  lines: readonly (string | null)[];
  checked: boolean;
  pill: { label: string; tone: DemoPillTone } | null;
  stores: readonly string[];
  onPress: () => void;
}

/**
 * The list of stores lies outside the pressable part, so that opening it doesn't also choose the
 * option.
 */
const Option = ({ role, title, lines, checked, pill, stores, onPress }: OptionProps) => (
  <View style={[styles.option, checked && styles.checked]}>
    <Pressable
      role={role}
      accessibilityLabel={title}
      accessibilityState={{ checked }}
      onPress={onPress}
      style={({ pressed }) => [styles.optionHead, pressed && styles.pressed]}
    >
      <Icon
        name={checked ? 'radio-button-on' : 'radio-button-off'}
        size={20}
        color={checked ? demoHub.brand600 : demoHub.slate400}
      />
      <View style={styles.words}>
        <Text style={styles.title}>{title}</Text>
        {lines.map((line) => (line ? <Hint key={line}>{line}</Hint> : null))}
      </View>
      {pill ? <DemoStatusPill {...pill} /> : null}
    </Pressable>
    <View style={styles.stores}>
      <Text style={styles.storesLabel}>Stores</Text>
      <AssignedStoresDisclosure names={stores} textStyle={styles.storesText} chevronColor={demoHub.slate500} />
    </View>
  </View>
);

interface RowProps {
  icon?: IconName;
  tone?: string;
  label: string;
  value: string;
  /**
   * Replaces what a screen reader would gather from the row's texts. Left out, the label and value
   * are read as they stand.
   */
  spoken?: string;
  /**
   * A locked row is disabled and shows a lock in place of the arrow.
   */
  locked?: boolean;
  isFirst: boolean;
  onPress: () => void;
}

/**
 * With an icon the value is cut after two lines, which keeps the rows of the first step short;
 * without one, as in the review, it runs to its full length.
 */
const Row = ({ icon, tone = demoHub.slate500, label, value, spoken, locked = false, isFirst, onPress }: RowProps) => (
  <Pressable
    role="button"
    accessibilityLabel={spoken}
    accessibilityState={{ disabled: locked }}
    disabled={locked}
    onPress={onPress}
    style={({ pressed }) => [styles.row, !isFirst && styles.divided, pressed && styles.pressed]}
  >
    {icon ? <Icon name={icon} size={20} color={tone} /> : null}
    <View style={styles.words}>
      <Hint>{label}</Hint>
      <Text numberOfLines={icon ? 2 : undefined} style={styles.title}>
        {value}
      </Text>
    </View>
    <Icon name={locked ? 'lock-closed-outline' : 'chevron-forward'} size={16} color={demoHub.slate400} />
  </Pressable>
);

/**
 * Stands in for a value that would otherwise look like a real default or an empty choice.
 */
const NOT_READ = 'Couldn’t be read';

/**
 * The start of the wizard: each row says how one part of the setup stands and opens its step. An
 * icon and a spoken word tell whether it is ready.
 */
export function OutletStep(view: WizardView) {
  const { form, selection, supplierIds, posPayments, products, onStepChange } = view;
  // Undefined if nothing is chosen, and also if the chosen id isn't among the options; both count
  // as not chosen.
  const catalog = selection.catalogs.find(({ id }) => id === selection.catalogId);
  // Only warehouses among the options count. An assigned one that is switched off was filtered out
  // earlier, so it doesn't make the outlet ready.
  const warehouses = selection.warehouses.filter(({ id }) => selection.warehouseIds.includes(id));
  // Until the products are loaded this isn't a count, and the products row below doesn't hold that
  // against the outlet: with a catalog chosen it needs attention only if the line begins with "0
  // products". "10 products" begins otherwise and passes.
  const productLine =
    products.state === 'ready' ? productSampleLine(products.count, products.names) : 'Not counted yet';
  // Null when the tenders couldn't be read and an empty string when none is enabled. The payments
  // row tells the two apart in words, but neither is ready.
  const tenders = posPayments && enabledPaymentLabels(posPayments).join(', ');
  // The catalog comes first in all four cases. With a warehouse but no catalog it asks for the
  // catalog alone, and only with both does it say that the shop can sell.
  const lead = !catalog
    ? warehouses.length === 0
      ? 'Choose a catalog first. A warehouse comes after that.'
      : 'Choose a catalog to continue.'
    : warehouses.length === 0
      ? 'Assign a warehouse to continue.'
      : 'This shop can sell. Tap a row to change it, or continue.';
  // Rows without `required` get "Optional" after their label. Suppliers and fulfillment are always
  // ready, as having no supplier is allowed and fulfillment has an answer either way. Four rows
  // lead to the same operations step.
  const rows: { label: string; value: string; ready: boolean; required?: boolean; step: WizardStep }[] = [
    {
      label: 'Catalog',
      value: catalog?.name ?? 'Not chosen',
      ready: Boolean(catalog),
      required: true,
      step: 'catalog',
    },
    {
      label: 'Products',
      value: catalog ? productLine : 'Choose a catalog first',
      ready: Boolean(catalog) && !productLine.startsWith('0 products'),
      step: 'products',
    },
    {
      label: 'Warehouse',
      value: warehouses.map(({ name }) => name).join(', ') || 'None assigned',
      ready: warehouses.length > 0,
      required: true,
      step: 'warehouse',
    },
    {
      label: 'Suppliers',
      value: supplierIds.length > 0 ? `${supplierIds.length} assigned` : 'None assigned',
      ready: true,
      step: 'operations',
    },
    {
      label: 'Payments',
      value: posPayments ? tenders || 'No in-store tender' : NOT_READ,
      ready: Boolean(tenders),
      step: 'operations',
    },
    {
      label: 'Shipping',
      value: view.isShippingRead ? shippingSummary(form) : NOT_READ,
      ready: view.isShippingRead,
      step: 'operations',
    },
    { label: 'Fulfillment', value: fulfillmentSummary(form.fulfillFromWarehouse), ready: true, step: 'operations' },
  ];
  // Locks are asked for from the outlet step, since that is where these rows are shown; the label
  // is the key, as `step` occurs more than once.
  return (
    <DemoCard>
      <DemoSectionHeader icon="storefront-outline" title={view.outletName} subtitle={lead} />
      {rows.map(({ label, value, ready, required = false, step }, index) => (
        <Row
          key={label}
          isFirst={index === 0}
          icon={ready ? 'checkmark-circle' : 'alert-circle'}
          tone={ready ? demoHub.emerald700 : demoHub.amber800}
          label={required ? label : `${label} · Optional`}
          value={value}
          spoken={`${label}. ${value}. ${ready ? 'Ready' : 'Needs attention'}`}
          locked={!canOpenWizardStep('outlet', step, selection)}
          onPress={() => onStepChange(step)}
        />
      ))}
    </DemoCard>
  );
}

/**
 * A single choice among the catalogs. Pressing one changes only the catalog id in the draft; the
 * card of the chosen one is checked and carries the "Selected" pill.
 */
export function CatalogStep({
  outletName,
  form,
  selection,
  counts,
  isCounting,
  onFormChange,
  onCreateCatalog,
}: WizardView) {
  const { catalogId, catalogs } = selection;
  const chosen = catalogs.find(({ id }) => id === catalogId);
  // The note is about the chosen catalog alone and gets this outlet's name next to the names of
  // the stores assigned to it. Without a chosen catalog there is no note.
  const shared = chosen && sharedBindingNote('catalog', chosen.assignedStoreNames, outletName);
  // Each card's first line joins count, code and currency and drops those that are empty; a
  // catalog without a currency shows the outlet's.
  return (
    <DemoCard>
      <DemoSectionHeader icon="bag-handle-outline" title="Catalog" subtitle="What this outlet can sell." />
      <View role="radiogroup" aria-label="Catalog" style={styles.options}>
        {wizardCatalogChoices(catalogs, catalogId).map((catalog) => (
          <Option
            key={catalog.id}
            role="radio"
            title={catalog.name}
            lines={[
              [catalogCountLine(counts[catalog.id], isCounting), catalog.code, catalog.currency || form.currencyCode]
                .filter(Boolean)
                .join(' · '),
              catalog.isDefault ? 'Default catalog' : 'Additional catalog',
            ]}
            checked={catalog.id === catalogId}
            pill={catalog.id === catalogId ? { label: 'Selected', tone: 'emerald' } : null}
            stores={catalog.assignedStoreNames}
            onPress={() => onFormChange({ catalogId: catalog.id })}
          />
        ))}
      </View>
      <View style={styles.after}>
        {shared ? <Hint>{shared}</Hint> : null}
        {onCreateCatalog ? <QuietButton label="Create catalog" onPress={onCreateCatalog} /> : null}
      </View>
    </DemoCard>
  );
}

/**
 * Shows what the chosen catalog holds and offers ways to add to it. The buttons depend on rights
 * and not on loading, so products can be added even while the list is loading or has failed.
 */
export function ProductsStep({ selection, products, onAdd, onImport, onRetry }: WizardView) {
  const name = selection.catalogs.find(({ id }) => id === selection.catalogId)?.name ?? 'this catalog';
  const { state, count, names } = products;
  // Loading and failed share one sentence, as in both cases nothing is known yet about what the
  // catalog holds. Only a loaded count of 0 may say that it is empty.
  const lead =
    state !== 'ready'
      ? `Checking products on ${name}. You can continue once you know what is there, or add products now.`
      : count === 0
        ? `${name} has no products yet. Add one or import a file, or continue and add them later.`
        : `Products already on ${name}. Add more if this outlet still needs them.`;
  // The sample lists at most five names under a line with the full count. The remark about access
  // appears only when both adding and importing are missing; one of the two is enough to leave it
  // out.
  return (
    <DemoCard>
      <DemoSectionHeader icon="pricetags-outline" title="Products" subtitle={lead} />
      <View style={styles.options}>
        {state === 'loading' ? (
          <View style={styles.loading}>
            <ActivityIndicator aria-hidden color={demoHub.brand600} />
            <Hint>Loading products…</Hint>
          </View>
        ) : state === 'failed' ? (
          <ErrorNote message="Could not load products for this catalog." onRetry={onRetry} />
        ) : (
          <View style={[styles.option, styles.sample]}>
            <Text style={styles.title}>{productSampleLine(count, names)}</Text>
            {names.slice(0, 5).map((product) => (
              <Hint key={product}>{product}</Hint>
            ))}
            {count === 0 ? <Hint>Nothing to sell from this catalog until a product is added.</Hint> : null}
          </View>
        )}
        {onAdd ? <QuietButton label="Add product" onPress={onAdd} /> : null}
        {onImport ? <QuietButton label="Import products" onPress={onImport} /> : null}
        {onAdd || onImport ? null : (
          <Hint>You can review products here. Adding them needs product create or import access.</Hint>
        )}
      </View>
    </DemoCard>
  );
}

/**
 * The alert role lets a screen reader announce the failure when it appears, without the focus
 * moving there.
 */
const ErrorNote = ({ message, onRetry }: { message: string; onRetry: () => void }) => (
  <View role="alert" style={styles.options}>
    <Hint>{message}</Hint>
    <QuietButton label="Retry" onPress={onRetry} />
  </View>
);

/**
 * `as const` keeps the tones as exact words; as plain strings they wouldn't fit the pill's tone
 * type.
 */
const assigned = (isOn: boolean) =>
  ({ label: isOn ? 'Assigned' : 'Not assigned', tone: isOn ? 'emerald' : 'slate' }) as const;

/**
 * Any number of warehouses may be checked, each press toggling one. The hint for an empty list
 * sends the user to the owner only if there is no button to create one. A location of "—" is a
 * placeholder and is dropped, so such a card reads just "Default" or "Additional".
 */
export const WarehouseStep = ({ selection, onToggleWarehouse, onCreateWarehouse }: WizardView) => (
  <DemoCard>
    <DemoSectionHeader
      icon="business-outline"
      title="Warehouse"
      subtitle="Where this outlet gets its goods. Several may serve it."
    />
    <View style={styles.options}>
      {selection.warehouses.length === 0 ? (
        <Hint>{onCreateWarehouse ? 'No warehouses yet.' : 'No warehouses yet. Ask the owner to create one.'}</Hint>
      ) : null}
      {selection.warehouses.map(({ id, name, isDefault, location, address, assignedStoreNames }) => (
        <Option
          key={id}
          role="checkbox"
          title={name}
          lines={[
            [isDefault ? 'Default' : 'Additional', location !== '—' && location].filter(Boolean).join(' · '),
            address || 'No address',
          ]}
          checked={selection.warehouseIds.includes(id)}
          pill={assigned(selection.warehouseIds.includes(id))}
          stores={assignedStoreNames}
          onPress={() => onToggleWarehouse(id)}
        />
      ))}
      {onCreateWarehouse ? <QuietButton label="Create warehouse" onPress={onCreateWarehouse} /> : null}
    </View>
  </DemoCard>
);

/**
 * Gathers what may be skipped: suppliers, in-store payments and shipping. Each card handles its
 * own unread data, so one failed part doesn't hide the others.
 */
export function OperationsStep(view: WizardView) {
  const { form, suppliers, supplierIds, posPayments, onFormChange, onToggleSupplier, onPosPaymentToggle } = view;
  // One element serves all three cards, since the retry reads everything again and not just one
  // part.
  const notRead = <NotRead onRetry={view.onReadAgain} />;
  // For suppliers null and an empty list part ways: null draws the retry and skips both the hint
  // and the rows, while an empty list draws the hint. Payments have no such hint. A locked tender
  // keeps its state on view but can't be switched.
  return (
    <View style={styles.sections}>
      <DemoCard>
        <DemoSectionHeader
          icon="car-outline"
          title="Suppliers"
          subtitle="Optional. Assign a vendor you receive stock from, or skip this."
        />
        <View style={styles.options}>
          {view.onCreateSupplier ? <QuietButton label="Create supplier" onPress={view.onCreateSupplier} /> : null}
          {suppliers ? null : notRead}
          {suppliers?.length === 0 ? <Hint>No suppliers yet.</Hint> : null}
          {suppliers?.map(({ id, name, contact, address, status, assignedStoreNames }) => (
            <Option
              key={id}
              role="checkbox"
              title={name}
              lines={[contact ?? 'No contact', address, status]}
              checked={supplierIds.includes(id)}
              pill={assigned(supplierIds.includes(id))}
              stores={assignedStoreNames}
              onPress={() => onToggleSupplier(id)}
            />
          ))}
        </View>
      </DemoCard>
      <DemoCard>
        <DemoSectionHeader
          icon="cash-outline"
          title="In-store payments"
          subtitle="Tenders cashiers can take at the till. Locked methods need Support Desk."
        />
        <View style={styles.options}>
          {posPayments ? null : notRead}
          {posPayments?.map(({ id, label, enabled, locked }) => (
            <DemoToggleRow
              key={id}
              title={label}
              hint={locked ? 'Locked by Support Desk.' : undefined}
              value={enabled}
              disabled={locked}
              onValueChange={() => onPosPaymentToggle(id)}
            />
          ))}
        </View>
      </DemoCard>
      <DemoCard>
        <DemoSectionHeader
          icon="boat-outline"
          title="Shipping"
          subtitle={view.isShippingRead ? shippingSummary(form) : undefined}
        />
        {view.isShippingRead ? <DeliveryPricing form={form} onChange={onFormChange} /> : notRead}
      </DemoCard>
    </View>
  );
}

/**
 * Lists the choices before saving. No row is locked here, so each can be pressed to go back to its
 * step, and nothing is saved by this step itself.
 */
export function ReviewStep(view: WizardView): ReactNode {
  const { form, selection, suppliers, supplierIds, posPayments, products, onStepChange } = view;
  // The row builder takes lists, not null, so unread suppliers and payments go in as empty ones.
  // Its words for them would then read as a real choice, which is why they are replaced further
  // down. Suppliers and warehouses are narrowed to the assigned ones first.
  const rows = wizardReviewRows({
    catalog: selection.catalogs.find(({ id }) => id === selection.catalogId) ?? null,
    productCountKnown: products.state === 'ready',
    productCount: products.count,
    productNames: products.names,
    warehouses: selection.warehouses.filter(({ id }) => selection.warehouseIds.includes(id)),
    suppliers: (suppliers ?? []).filter(({ id }) => supplierIds.includes(id)),
    posPayments: posPayments ?? [],
    outletName: view.outletName,
    outletCode: view.outletCode,
    currency: form.currencyCode,
    form,
  });
  // Holds the label of each unread part and `false` for the others. The labels have to equal those
  // of the built rows letter for letter, or the row would show its default instead of the note.
  // The wide element type lets `includes` take any label.
  const unread = [
    !suppliers && 'Suppliers',
    !posPayments && 'In-store payments',
    !view.isShippingRead && 'Shipping',
  ] as readonly unknown[];
  return (
    <DemoCard>
      <DemoSectionHeader icon="checkmark-done-outline" title="Review" subtitle="Tap a row to change it." />
      {rows.map(({ step, label, value }, index) => (
        <Row
          key={label}
          isFirst={index === 0}
          label={label}
          value={unread.includes(label) ? NOT_READ : value}
          onPress={() => onStepChange(step)}
        />
      ))}
    </DemoCard>
  );
}

/**
 * The stores line is indented by 44 to start under the option's words: 12 padding, 20 icon and 12
 * gap. Changing one of these calls for changing the indent too. `words` takes the space left over
 * and may shrink, so a long text wraps instead of pushing out the pill or arrow.
 */
const styles = StyleSheet.create({
  sections: { gap: 16 },
  options: { gap: 12 },
  after: { gap: 12, marginTop: 12 },
  option: { borderWidth: 1, borderColor: demoHub.slate200, borderRadius: demoHub.radiusLg, overflow: 'hidden' },
  checked: { borderColor: demoHub.brand600, backgroundColor: demoHub.brand50 },
  optionHead: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: TOUCH_TARGET, padding: 12 },
  sample: { gap: 4, padding: 12 },
  words: { flex: 1, minWidth: 0, gap: 2 },
  title: { fontSize: 14, fontWeight: '600', color: demoHub.slate800 },
  stores: { flexDirection: 'row', gap: 8, paddingLeft: 44, paddingRight: 12, paddingBottom: 12 },
  storesLabel: { fontSize: 12, fontWeight: '600', color: demoHub.slate700 },
  storesText: { fontSize: 12, color: demoHub.slate600 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: TOUCH_TARGET,
    paddingVertical: 8,
  },
  divided: { borderTopWidth: 1, borderColor: demoHub.slate100 },
  loading: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  pressed: { opacity: OPACITY.pressed },
});
