import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { FilterChip, Sheet } from '@/components/kit';
import { LinkItem, LinkSection } from '@/components/kit/Links';
import { Toggle } from '@/components/kit/Toggle';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { showAlert } from '@/components/overlays/alerts';
import { loadStoreSettings, saveCashierEndShift, saveRenderWeekday } from '@/services/settings/store-settings';
import { RefreshIntervalRow } from './RefreshIntervalRow';

const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

/** What holds for every till of the outlet. */
export function OutletSection({ storeId }: { storeId: string }) {
  const mayChange = usePermission().can('settings', 'update');
  // It is the sales rep's home that goes by the render day.
  const hasFieldHome = useScreenExists()('/(tabs)/agents');
  const { data: settings } = useLocalData(`store-settings:${storeId}`, ['store_settings'], () =>
    loadStoreSettings(storeId),
  );
  if (!mayChange || !settings) return null;
  return (
    <LinkSection title="This outlet">
      <LinkItem
        icon="storefront-outline"
        title="Outlet setup"
        subtitle="Contact, payments, delivery and pictures"
        onPress={() => router.push(`/merchant/outlets/${encodeURIComponent(storeId)}`)}
      />
      <EndShiftRow storeId={storeId} stored={settings.cash_up_enabled_for_cashiers} />
      {hasFieldHome ? <RenderDayRow storeId={storeId} stored={settings.van_render_weekday} /> : null}
      <RefreshIntervalRow storeId={storeId} stored={settings.bootstrap_interval_minutes} />
    </LinkSection>
  );
}

/** Shows the new value at once, and what is stored as soon as the save has ended, well or not. */
function useSaved<T>(stored: T, store: (value: T) => Promise<void>, failure: string) {
  const [saving, setSaving] = useState<{ value: T } | null>(null);
  const save = async (value: T) => {
    if (value === stored) return;
    setSaving({ value });
    await store(value).catch((error) => {
      console.warn('[SettingsScreen]', failure, error);
      showAlert('Update failed', failure);
    });
    setSaving(null);
  };
  return { value: saving ? saving.value : stored, isSaving: saving !== null, save };
}

function EndShiftRow({ storeId, stored }: { storeId: string; stored: boolean }) {
  const title = 'End shift for cashiers';
  const { value, isSaving, save } = useSaved(
    stored,
    (enabled) => saveCashierEndShift(storeId, enabled),
    'Could not save the End shift setting.',
  );
  return (
    <LinkItem
      icon="calculator-outline"
      title={title}
      subtitle="Cashiers count their cash when they finish"
      control={<Toggle accessibilityLabel={title} value={value} disabled={isSaving} onChange={save} />}
    />
  );
}

function RenderDayRow({ storeId, stored }: { storeId: string; stored: number }) {
  const title = 'Sales reps render on';
  const { value, isSaving, save } = useSaved(
    stored,
    (weekday) => saveRenderWeekday(storeId, weekday),
    'Could not save the day sales reps render on.',
  );
  const [isChoosing, setIsChoosing] = useState(false);
  const choose = (weekday: number) => {
    setIsChoosing(false);
    void save(weekday);
  };
  return (
    <>
      <LinkItem
        icon="car-outline"
        title={title}
        subtitle="The day they count the van and the cash"
        value={WEEKDAYS[value]}
        busy={isSaving}
        onPress={() => setIsChoosing(true)}
      />
      <Sheet visible={isChoosing} title={title} onClose={() => setIsChoosing(false)}>
        <View style={styles.days}>
          {WEEKDAYS.map((name, weekday) => (
            <FilterChip key={name} label={name} selected={weekday === value} onPress={() => choose(weekday)} />
          ))}
        </View>
      </Sheet>
    </>
  );
}

const styles = StyleSheet.create({ days: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } });
