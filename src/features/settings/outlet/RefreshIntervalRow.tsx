import { useState } from 'react';
import { Sheet, TextField } from '@/components/kit';
import { LinkItem } from '@/components/kit/Links';
import { SheetActions } from '@/components/kit/SheetActions';
import { showAlert } from '@/components/overlays/alerts';
import { messageOr } from '@/lib/values/error-message';
import { REFRESH_INTERVAL_MINUTES, saveRefreshInterval } from '@/services/settings/store-settings';

const TITLE = 'Data refresh interval';
const { least, most } = REFRESH_INTERVAL_MINUTES;

export function RefreshIntervalRow({ storeId, stored }: { storeId: string; stored: number }) {
  /** Null while the sheet is closed. */
  const [typed, setTyped] = useState<string | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const close = () => setTyped(null);
  const save = async () => {
    const minutes = Number(typed);
    if (minutes < least || minutes > most) {
      return showAlert('Invalid Value', `${TITLE} must be between ${least} and ${most} minutes (24 hours).`);
    }
    setIsSaving(true);
    try {
      await saveRefreshInterval(storeId, minutes);
      close();
      showAlert('Settings Updated', `${TITLE}: ${minutes} minutes`);
    } catch (error) {
      console.warn('[SettingsScreen] Failed to update app behavior settings', error);
      showAlert('Update Failed', messageOr(error, 'Failed to update settings. Please try again.'));
    }
    setIsSaving(false);
  };
  return (
    <>
      <LinkItem
        icon="timer-outline"
        title={TITLE}
        subtitle="Older data is checked with the server when the outlet opens"
        value={`${stored} min`}
        onPress={() => setTyped(String(stored))}
      />
      <Sheet
        visible={typed !== null}
        scroll
        title={TITLE}
        onClose={close}
        footer={<SheetActions title="Save" loading={isSaving} onPress={save} onCancel={close} />}
      >
        <TextField
          label={`Minutes (${least} to ${most})`}
          keyboardType="number-pad"
          selectTextOnFocus
          value={typed ?? ''}
          onChangeText={(text) => setTyped(text.replace(/\D/g, ''))}
          onSubmitEditing={save}
        />
      </Sheet>
    </>
  );
}
