/*
 * Covers the app with a modal that asks for a required update and turns into a progress view once
 * a download is known. One number decides between the two: below zero the button stands there,
 * from zero up the bar and the percentage take its place. Percentage and pause come from the host
 * through the props, while the component itself holds whether a call of `onUpdate` is pending and
 * what its last failure said. A tap goes through `start`, and its failure message stands below
 * whichever of the two views is showing.
 */
import { useState } from 'react';
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { messageOr } from '@/lib/values/error-message';
import { ScanField } from '@/platform/screen/scan-field';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { DownloadBar } from './DownloadBar';

/**
 * Shown with and without a download. It names the button by its title, so the two have to change
 * together.
 */
const KEEP_INSTALLED =
  'Do not uninstall the app — that deletes uploads that have not reached the cloud yet. If install fails or the old version comes back, reopen the app and tap Update now (it backs up pending uploads first).';

interface UpdateRequiredGateProps {
  /**
   * When this is missing or empty, the version line is left out.
   */
  latestVersion?: string;
  /** Missing or negative while no download is known. */
  downloadPercent?: number;
  /**
   * Changes the wording alone: the bar and the percentage stay where the download stopped.
   */
  downloadPaused?: boolean;
  /**
   * Has to settle, since the button keeps its loading state until then. A rejection is caught in
   * `start` and shown to the person.
   */
  onUpdate: () => Promise<void>;
}

/** Stands over everything until the required version is installed. There is no way round it. */
export function UpdateRequiredGate({
  latestVersion,
  downloadPercent = -1,
  downloadPaused = false,
  onUpdate,
}: UpdateRequiredGateProps) {
  const colors = useThemeColor();
  const [isStarting, setIsStarting] = useState(false);
  const [problem, setProblem] = useState('');
  // Caps a report that overshoots, so 130 shows as 100%, and lets -1 through to the test below. 0
  // already counts as a download and hides the button.
  const percent = Math.min(100, downloadPercent);
  const isDownloading = percent >= 0;

  const start = async () => {
    if (isStarting) return;
    setIsStarting(true);
    setProblem('');
    try {
      await onUpdate();
    } catch (error) {
      const unknown = 'Could not start the update. Check your connection and try again.';
      // An Error goes in as it is, so "No space left" can reach the person. Anything else that was
      // thrown, such as a plain string, becomes null and gives the general text.
      setProblem(messageOr(error instanceof Error ? error : null, unknown));
    } finally {
      setIsStarting(false);
    }
  };

  // The empty `onRequestClose` leaves Android's back button without effect, so the modal stays as
  // long as the host renders it.
  return (
    <Modal visible animationType="none" statusBarTranslucent onRequestClose={() => {}}>
      <ScanField />
      <AppSafeAreaView style={[styles.screen, { backgroundColor: colors.background }]}>
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.scroll}>
          <View style={styles.content}>
            <View style={[styles.badge, { backgroundColor: colors.primarySoft }]}>
              <Icon name="cloud-download-outline" size={36} color={colors.primary} />
            </View>
            <Text role="heading" style={[styles.title, { color: colors.neutralStrong }]}>
              Update to keep selling
            </Text>
            <Text style={[styles.text, { color: colors.neutral }]}>{bodyText(isDownloading, downloadPaused)}</Text>
            <Text style={[styles.text, { color: colors.neutral }]}>{KEEP_INSTALLED}</Text>
            {isDownloading ? (
              <View style={styles.progress}>
                <DownloadBar percent={percent} />
                <Text style={[styles.percent, { color: colors.neutralStrong }]}>{`${percent}%`}</Text>
              </View>
            ) : (
              <Button
                fullWidth
                size="lg"
                title="Update now"
                accessibilityLabel="Update the app now"
                loading={isStarting}
                onPress={() => void start()}
              />
            )}
            {isStarting && !isDownloading ? (
              <Text style={[styles.text, { color: colors.neutral }]}>Starting download…</Text>
            ) : null}
            {latestVersion ? (
              <Text style={[styles.version, { color: colors.neutral }]}>{`Version ${latestVersion}`}</Text>
            ) : null}
            {problem ? (
              <Text role="alert" style={[styles.text, { color: colors.danger }]}>
                {problem}
              </Text>
            ) : null}
          </View>
        </ScrollView>
      </AppSafeAreaView>
    </Modal>
  );
}

function bodyText(isDownloading: boolean, isPaused: boolean): string {
  // The pause is looked at after this line, so `isPaused` without a known percentage still gives
  // the invitation to update.
  if (!isDownloading) return 'A required update is ready. Please update now to keep taking sales safely.';
  return isPaused
    ? 'Download paused. It will continue from where it stopped when you return to the app.'
    : 'Downloading the update. If a call or another interruption takes you away, the download pauses and resumes when you return.';
}

/**
 * `flexGrow` centres short content and still lets long content scroll on a small screen. Digits of
 * equal width keep the percentage from shifting as it counts.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  scroll: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  content: { width: '100%', maxWidth: 420, alignItems: 'center', gap: 16 },
  badge: { width: 80, height: 80, borderRadius: 40, alignItems: 'center', justifyContent: 'center' },
  title: { fontSize: FONT_SIZE.xl, fontWeight: '700', textAlign: 'center' },
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 23, textAlign: 'center' },
  progress: { width: '100%', alignItems: 'center', gap: 8 },
  percent: { fontSize: FONT_SIZE.md, fontWeight: '600', fontVariant: ['tabular-nums'] },
  version: { fontSize: FONT_SIZE.sm, fontWeight: '500' },
});
