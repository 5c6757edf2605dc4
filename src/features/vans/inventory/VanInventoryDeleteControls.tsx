import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Button, Sheet, TextField } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { SheetActions } from '@/components/kit/SheetActions';
import { Note } from '@/components/payments/Note';
import {
  vanInventoryDeleteConfirmMatches,
  vanInventoryDeleteConfirmPhrase,
  vanInventoryRosterCard,
} from '@/lib/field/van-inventory';
import type { VanInventoryRow } from '@/services/stock/vans';
import { useThemeColor } from '@/theme/theme-store';

interface VanInventoryDeleteControlsProps {
  row: VanInventoryRow;
  deleting: boolean;
  /** True when the van is gone, or there was nothing to ask for. */
  onConfirmDelete(): Promise<boolean>;
}

/** Deletes an empty van without a rep, once its name has been typed. */
export function VanInventoryDeleteControls({ row, deleting, onConfirmDelete }: VanInventoryDeleteControlsProps) {
  const colors = useThemeColor();
  const [step, setStep] = useState<'closed' | 'menu' | 'confirm'>('closed');
  const [typed, setTyped] = useState('');
  const card = vanInventoryRosterCard(row);
  const phrase = vanInventoryDeleteConfirmPhrase(row);
  if (!card.canDelete && step === 'closed') return null;

  const close = () => {
    if (deleting) return;
    setStep('closed');
    setTyped('');
  };
  const remove = async () => {
    if (!(await onConfirmDelete())) return;
    setStep('closed');
    setTyped('');
  };
  const about = [card.title, card.slug].filter(Boolean).join(' · ');
  return (
    <>
      <IconButton
        icon="ellipsis-horizontal"
        label="More Van Inventory actions"
        disabled={deleting}
        onPress={() => setStep('menu')}
      />
      <Sheet visible={step === 'menu'} title="More" onClose={close}>
        <View style={styles.fields}>
          <Note>{about}</Note>
          <Button
            title="Delete this location"
            variant="ghost"
            icon={<Icon name="trash-outline" size={18} color={colors.danger} />}
            onPress={() => setStep('confirm')}
          />
          <Button title="Cancel" variant="outline" onPress={close} />
        </View>
      </Sheet>
      <Sheet
        visible={step === 'confirm'}
        scroll
        title="Delete Van Inventory"
        onClose={close}
        footer={
          <SheetActions
            title="Delete permanently"
            variant="danger"
            loading={deleting}
            disabled={!vanInventoryDeleteConfirmMatches(typed, phrase)}
            onPress={remove}
            onCancel={close}
          />
        }
      >
        <View style={styles.fields}>
          <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
            {about}
          </AppText>
          <Note>This cannot be undone. Type the slug to confirm.</Note>
          <TextField
            accessibilityLabel="Slug"
            value={typed}
            placeholder={phrase}
            autoCapitalize="none"
            autoCorrect={false}
            editable={!deleting}
            onChangeText={setTyped}
          />
        </View>
      </Sheet>
    </>
  );
}

const styles = StyleSheet.create({
  fields: { gap: 12 },
});
