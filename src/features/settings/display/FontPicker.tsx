/*
 * Offers the font presets in a sheet and switches the app to the one chosen. A choice closes the
 * sheet, stores the preset and then restarts the app, by a reload of the app on a device or of the
 * page in a browser. The sample faces are loaded separately when the picker mounts, and the list
 * can be used before they arrive.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button, Card, Sheet } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { isNative } from '@/platform/app/runtime';
import { afterModalHistory } from '@/platform/screen/modal-dismiss';
import { reloadOverTheAir } from '@/services/device/app-updates/reload';
import { markOwnReload } from '@/services/session/shutdown-marks';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { FONT_PRESETS, type FontPreset, getFontPresetSampleFamily, loadFontPresetSamples } from '@/theme/font-presets';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** A face that is loaded under a name keeps it, so another one takes a new start. */
async function switchFont({ id, label }: FontPreset): Promise<void> {
  // The preset has to be stored before the restart, which ends this run of the code.
  useAppSettingsStore.getState().setFontPreset(id);
  showInfoToast('Applying font…');
  try {
    // Awaited so that the mark is in place before the reload cuts off whatever is still running.
    await markOwnReload();
    if (isNative()) await reloadOverTheAir();
    // The sheet's step back through the history would break off the loading.
    else afterModalHistory(() => globalThis.location.reload());
  } catch {
    // A failed mark or native reload ends up here. The preset is already stored by then, so the
    // choice holds even without the restart.
    showSuccessToast(`Display font: ${label}`);
  }
}

export function FontPicker({ onClose }: { onClose(): void }) {
  const colors = useThemeColor();
  const current = useAppSettingsStore((state) => state.fontPreset);
  const [hasSamples, setHasSamples] = useState(false);
  useEffect(() => {
    // If loading fails, the flag stays false and the samples keep the fallback face; choosing a
    // font still works.
    loadFontPresetSamples().then(
      () => setHasSamples(true),
      (error: unknown) => console.warn('[Settings] The font samples could not be loaded', error),
    );
  }, []);
  // Tapping the current font just closes the sheet; only a different one leads to a restart.
  // `onClose` comes first because the page reload waits for the history step that closing the
  // sheet sets off.
  const choose = (preset: FontPreset) => {
    onClose();
    if (preset.id !== current) void switchFont(preset);
  };
  const footer = <Button title="Close" variant="outline" onPress={onClose} style={styles.close} />;
  return (
    <Sheet visible scroll title="Display Font" onClose={onClose} footer={footer}>
      <View style={styles.list}>
        <Hint>Pick a font for this device. Recommendations are based on screen size and device speed.</Hint>
        {FONT_PRESETS.map((preset) => {
          const isCurrent = preset.id === current;
          // Undefined leaves the choice of face to `Text`, so no sample names a font that is not
          // loaded yet.
          const fontFamily = hasSamples ? getFontPresetSampleFamily(preset.id) : undefined;
          return (
            <Card key={preset.id} selected={isCurrent} onPress={() => choose(preset)} style={styles.card}>
              <View style={styles.head}>
                <Label>{preset.label}</Label>
                <Icon
                  name={isCurrent ? 'checkmark-circle' : 'ellipse-outline'}
                  size={22}
                  color={isCurrent ? colors.primary : colors.neutral}
                />
              </View>
              <Text style={{ fontSize: FONT_SIZE.lg, fontFamily, color: colors.neutralStrong }}>{preset.sample}</Text>
              <Hint>{preset.description}</Hint>
              <Hint style={[styles.chip, { backgroundColor: colors.surfaceMuted }]}>
                Recommended for: {preset.recommendedFor}
              </Hint>
            </Card>
          );
        })}
      </View>
    </Sheet>
  );
}

/**
 * `alignSelf` keeps the chip as wide as its words; it would otherwise stretch across the card.
 */
const styles = StyleSheet.create({
  list: { gap: 12 },
  card: { gap: 4 },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  chip: { alignSelf: 'flex-start', paddingHorizontal: 8, paddingVertical: 2, borderRadius: 8 },
  close: { marginTop: 16 },
});
