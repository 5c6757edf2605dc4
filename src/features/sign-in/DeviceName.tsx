/*
 * Shows this device's label on a button and lets the person change it in a modal. The label is
 * read once after mounting and then replaced by what each successful save returns, so the button
 * shows the stored name and not the typed one. Whether the modal is open, whether a save runs and
 * what went wrong are all held here and passed down to it.
 */
import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { getDeviceIdentity, saveDeviceLabel } from '@/lib/access/device-utils';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { DeviceLabelModal } from './DeviceLabelModal';

/** What this till is called, and the way to change that. Owners tell their devices apart by it. */
export function DeviceName() {
  const colors = useThemeColor();
  // Null until the identity has been read, and it stays so when that read fails; the button then
  // invites the person to name the device.
  const [label, setLabel] = useState<string | null>(null);
  const [isAsking, setIsAsking] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);

  useEffect(() => {
    getDeviceIdentity().then(
      (identity) => setLabel(identity.label),
      (error) => console.warn('[LoginScreen] The name of this device could not be read', error),
    );
  }, []);

  const save = async (name: string) => {
    setIsSaving(true);
    // Takes away the message of the last attempt before the new one runs.
    setProblem(null);
    try {
      setLabel((await saveDeviceLabel(name)).label);
      // Reached only after a save that worked. A failure jumps past it, so the modal stays open
      // with the message in it.
      setIsAsking(false);
    } catch {
      setProblem('The name could not be saved. Try again.');
    } finally {
      setIsSaving(false);
    }
  };

  return (
    <>
      <Pressable accessibilityRole="button" onPress={() => setIsAsking(true)} style={styles.name}>
        <Icon name="phone-portrait-outline" size={16} color={colors.neutral} />
        <Text style={[styles.label, { color: colors.neutral }]}>{label ?? 'Name this device'}</Text>
      </Pressable>
      <DeviceLabelModal
        visible={isAsking}
        isSubmitting={isSaving}
        errorMessage={problem}
        initialLabel={label}
        cancelLabel="Skip"
        confirmLabel="Save Label"
        onDismiss={() => setIsAsking(false)}
        onSubmit={(name) => void save(name)}
      />
    </>
  );
}

const styles = StyleSheet.create({
  name: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    minHeight: 44,
    paddingHorizontal: 16,
  },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
});
