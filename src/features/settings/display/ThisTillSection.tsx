import { useState } from 'react';
import { useWindowDimensions } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { LinkItem, LinkSection, ScreenLink } from '@/components/kit/Links';
import { Toggle } from '@/components/kit/Toggle';
import { useTabScreenHeight } from '@/components/navigation/tab-bar-clearance';
import { useOutletFulfilmentMode } from '@/components/orders/use-fulfilment-mode';
import { useCustomerDisplaySwitch } from '@/components/printing/use-customer-display-switch';
import { shouldSplitTillPatternC } from '@/lib/cart/till-layout';
import { isNative } from '@/platform/app/runtime';
import { useAuthStore } from '@/stores/auth-store';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { getFontPresetMeta } from '@/theme/font-presets';
import { getTextSizePresetMeta } from '@/theme/type-scale';
import { FontPicker } from './FontPicker';
import { TextSizeSettingsModal } from './TextSizeSettingsModal';

export function ThisTillSection() {
  const font = useAppSettingsStore((state) => state.fontPreset);
  const textSize = useAppSettingsStore((state) => state.textSizePreset);
  const { forceMobileMode, setForceMobileMode } = useAppSettingsStore();
  const { width } = useWindowDimensions();
  const hasWideTill = shouldSplitTillPatternC({
    isWeb: !isNative(),
    forceMobileMode: false,
    width,
    height: useTabScreenHeight(),
  });
  const display = useCustomerDisplaySwitch();
  const storeId = useAuthStore((auth) => auth.selectedStore?.id);
  const { mode, setMode } = useOutletFulfilmentMode(storeId);
  const seesOrders = usePermission().can('orders', 'read');
  const [sheet, setSheet] = useState<'font' | 'text-size' | null>(null);
  const close = () => setSheet(null);
  return (
    <LinkSection title="This till">
      <LinkItem
        icon="text-outline"
        title="Display Font"
        subtitle="Choose a font for this device"
        value={getFontPresetMeta(font).shortLabel}
        onPress={() => setSheet('font')}
      />
      <LinkItem
        icon="resize-outline"
        title="Text Size"
        subtitle="Compact for lists, larger for easier reading"
        value={getTextSizePresetMeta(textSize).shortLabel}
        onPress={() => setSheet('text-size')}
      />
      {hasWideTill ? (
        <LinkItem
          icon="phone-portrait-outline"
          title="Phone layout"
          subtitle="The cart on a page of its own, also in a wide window"
          control={<Toggle accessibilityLabel="Phone layout" value={forceMobileMode} onChange={setForceMobileMode} />}
        />
      ) : null}
      {display.isSupported ? (
        <LinkItem
          icon="tv-outline"
          title={display.label}
          subtitle={display.hint}
          busy={display.isSaving}
          control={<Toggle accessibilityLabel={display.label} value={display.isEnabled} onChange={display.turn} />}
        />
      ) : null}
      {storeId && seesOrders ? (
        <LinkItem
          icon="people-outline"
          title="Pack orders as a team"
          subtitle="Share packing lists, delivery days and fees"
          control={
            <Toggle
              accessibilityLabel="Pack orders as a team"
              value={mode === 'assignment'}
              onChange={(isTeam) => setMode(isTeam ? 'assignment' : 'tickets')}
            />
          }
        />
      ) : null}
      <ScreenLink
        href="/printer-settings"
        icon="print-outline"
        title="Printers"
        subtitle="Configure receipt and price-label printers"
      />
      {isNative() ? null : (
        <ScreenLink
          href="/settings/keyboard-shortcuts"
          icon="keypad-outline"
          title="Keyboard Shortcuts"
          subtitle="See and change the keys of the till"
        />
      )}
      {sheet === 'font' ? <FontPicker onClose={close} /> : null}
      <TextSizeSettingsModal visible={sheet === 'text-size'} onClose={close} />
    </LinkSection>
  );
}
