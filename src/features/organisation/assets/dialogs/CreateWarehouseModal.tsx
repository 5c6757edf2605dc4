/*
 * A form for creating or editing a warehouse, with an optional position read from the device.
 * Typed fields and the pin are separate state that comes together only on saving, when the whole
 * and its differences from the starting values go to onCreate. Reading the position is a path of
 * its own: locate sets the pin or reports through onGpsError, and doesn't save anything.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, TextField } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { LibraryFormSheet, typedField } from '@/components/organisation/dialogs/LibraryFormSheet';
import { type Changes, changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { balancedPosition, LocationPermissionDeniedError, mayReadPosition } from '@/platform/location';
import type { WarehouseFields } from '@/services/stock/warehouses';

interface CreateWarehouseModalProps {
  /** Of the warehouse that is edited. */
  initial?: {
    name: string;
    code?: string | null;
    address_line1?: string | null;
    latitude?: number | null;
    longitude?: number | null;
  };
  onClose(): void;
  onCreate(warehouse: WarehouseFields, changes: Changes<WarehouseFields>): Promise<unknown>;
  /**
   * Gets words ready to be shown; the form itself displays no error for the position.
   */
  onGpsError(message: string): void;
}

const FIX = { maxAge: 60_000, timeout: 20_000 };
/**
 * Turns the rounded text back into a number: 5.60371689 becomes 5.603717. Trailing zeros are lost
 * that way, which is why the hint formats the pin with six places again.
 */
const sixPlaces = (degrees: number) => Number(degrees.toFixed(6));

/**
 * Permission comes first, and a refusal is thrown as an error, so that locate has a single path
 * for whatever goes wrong.
 */
async function readPin() {
  if (!(await mayReadPosition({ ask: true }))) throw new LocationPermissionDeniedError();
  const { latitude, longitude } = await balancedPosition(FIX);
  return { latitude: sixPlaces(latitude), longitude: sixPlaces(longitude) };
}

export function CreateWarehouseModal({ initial: now, onClose, onCreate, onGpsError }: CreateWarehouseModalProps) {
  // Held fixed while the form is open, so that a reload of the list can't shift what the changes
  // are measured against.
  const [initial] = useState(now);
  const [name, setName] = useState(initial?.name ?? '');
  const [code, setCode] = useState(initial?.code ?? '');
  const [address, setAddress] = useState(initial?.address_line1 ?? '');
  // Compared with null and not tested for truth, because 0 is a valid latitude and longitude. Half
  // a pair counts as no pin.
  const [pin, setPin] = useState(
    initial?.latitude != null && initial.longitude != null
      ? { latitude: initial.latitude, longitude: initial.longitude }
      : null,
  );
  const [isLocating, setIsLocating] = useState(false);
  const locate = async () => {
    setIsLocating(true);
    // The error is handled in the second argument of then, so a failure leaves the earlier pin in
    // place and the next line still runs to free the button.
    await readPin().then(setPin, (error) => onGpsError(messageOr(error, 'Could not capture GPS coordinates.')));
    setIsLocating(false);
  };
  return (
    <LibraryFormSheet
      what="warehouse"
      hint="Warehouses are organisation stock locations. Assign them to an outlet under Outlets."
      isEdited={Boolean(initial)}
      name={name}
      onClose={onClose}
      onSave={() => {
        // A blank code goes as undefined, not as an empty string. Spreading a pin that is null
        // adds nothing, so latitude and longitude are then absent from the object.
        const warehouse: WarehouseFields = {
          name: name.trim(),
          code: code.trim() || undefined,
          address_line1: typedField(address, initial?.address_line1),
          ...pin,
        };
        return onCreate(warehouse, changesSince(initial ?? {}, warehouse));
      }}
    >
      {(isSaving) => (
        <>
          <TextField
            label="Warehouse name *"
            placeholder="e.g. Kumasi Central Warehouse"
            editable={!isSaving}
            value={name}
            onChangeText={setName}
          />
          <TextField
            label="Code (optional)"
            placeholder="e.g. KSI-DC"
            autoCapitalize="characters"
            editable={!isSaving}
            value={code}
            onChangeText={setCode}
          />
          <TextField
            label="Address"
            placeholder="e.g. Adum Industrial Area, Kumasi"
            editable={!isSaving}
            value={address}
            onChangeText={setAddress}
          />
          <View style={styles.pin}>
            <Label>GPS coordinates (optional)</Label>
            <Button
              title={isLocating ? 'Getting location…' : 'Use current location'}
              variant="outline"
              disabled={isLocating || isSaving}
              onPress={() => void locate()}
            />
            <Hint>
              {pin
                ? `${pin.latitude.toFixed(6)}, ${pin.longitude.toFixed(6)}`
                : 'Capture GPS or enter an address above.'}
            </Hint>
          </View>
        </>
      )}
    </LibraryFormSheet>
  );
}

const styles = StyleSheet.create({ pin: { gap: 8 } });
