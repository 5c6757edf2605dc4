/*
 * A form for creating a supplier or editing an existing one. Each field has its own state, filled
 * once from the supplier at hand. On saving, the fields are gathered into one object and compared
 * with the starting values, and both the object and the differences go to onCreate.
 * LibraryFormSheet runs the save and passes isSaving back, which locks the fields meanwhile.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { TextField } from '@/components/kit';
import { LibraryFormSheet, typedField } from '@/components/organisation/dialogs/LibraryFormSheet';
import { type Changes, changesSince } from '@/lib/values/changes';
import type { MerchantSupplier, SupplierFields } from '@/services/catalog/business-api-service';

interface CreateSupplierModalProps {
  /** The supplier that is edited. */
  initial?: MerchantSupplier;
  onClose(): void;
  /**
   * Serves editing as well, despite its name. The caller picks the full supplier for a new one or
   * the changes for an existing one, and a rejected promise tells the sheet that saving failed.
   */
  onCreate(supplier: SupplierFields, changes: Changes<SupplierFields>): Promise<unknown>;
}

export function CreateSupplierModal({ initial: now, onClose, onCreate }: CreateSupplierModalProps) {
  // Kept as it was when the form opened. If the list is read again meanwhile and the phone has
  // gone from A to B, the form still shows A; compared with B, that untouched field would count as
  // a change and overwrite the newer number.
  const [initial] = useState(now);
  // The fields need a string, so a missing value starts as an empty one.
  const [name, setName] = useState(initial?.name ?? '');
  const [contact, setContact] = useState(initial?.contact_name ?? '');
  const [phone, setPhone] = useState(initial?.contact_phone ?? '');
  const [email, setEmail] = useState(initial?.contact_email ?? '');
  const [address, setAddress] = useState(initial?.address ?? '');
  // Shown as "Notes" but stored as the supplier's description.
  const [notes, setNotes] = useState(initial?.description ?? '');
  return (
    <LibraryFormSheet
      what="supplier"
      hint="Suppliers live in the organisation library. Assign them to an outlet under Outlets so they appear in stock receive."
      isEdited={Boolean(initial)}
      name={name}
      onClose={onClose}
      onSave={() => {
        // Built from the current state at the moment of saving. The optional fields pass through
        // typedField together with their starting value, while the name is just trimmed.
        const supplier: SupplierFields = {
          name: name.trim(),
          contact_name: typedField(contact, initial?.contact_name),
          contact_phone: typedField(phone, initial?.contact_phone),
          contact_email: typedField(email, initial?.contact_email),
          address: typedField(address, initial?.address),
          description: typedField(notes, initial?.description),
        };
        // A new supplier is compared with an empty object, as there is nothing earlier to differ
        // from.
        return onCreate(supplier, changesSince(initial ?? {}, supplier));
      }}
    >
      {(isSaving) => (
        <>
          <TextField
            label="Supplier name *"
            placeholder="e.g. Golden Coast Traders"
            editable={!isSaving}
            value={name}
            onChangeText={setName}
          />
          <TextField
            label="Contact name"
            placeholder="e.g. Akosua Mensah"
            editable={!isSaving}
            value={contact}
            onChangeText={setContact}
          />
          <View style={styles.beside}>
            <TextField
              label="Phone"
              placeholder="+233…"
              inputMode="tel"
              editable={!isSaving}
              value={phone}
              onChangeText={setPhone}
              containerStyle={styles.half}
            />
            <TextField
              label="Email"
              placeholder="orders@supplier.example"
              inputMode="email"
              autoCapitalize="none"
              editable={!isSaving}
              value={email}
              onChangeText={setEmail}
              containerStyle={styles.half}
            />
          </View>
          <TextField
            label="Address"
            placeholder="e.g. Tema Industrial Area"
            editable={!isSaving}
            value={address}
            onChangeText={setAddress}
          />
          <TextField
            label="Notes"
            placeholder="Payment terms, lead time, product focus…"
            multiline
            editable={!isSaving}
            value={notes}
            onChangeText={setNotes}
          />
        </>
      )}
    </LibraryFormSheet>
  );
}

/**
 * The two halves share the row evenly, and the minWidth of 0 lets them get narrower than their
 * content.
 */
const styles = StyleSheet.create({
  beside: { flexDirection: 'row', gap: 12 },
  half: { flex: 1, minWidth: 0 },
});
