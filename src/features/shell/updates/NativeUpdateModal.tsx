/*
 * Shows the dialog that offers a new package and then follows its way to the installer.
 * `usePackageUpdate` owns the stage, the progress and the last problem; the dialog turns these
 * into texts, an icon and buttons. In the 'offer' stage it shows the versions and release notes,
 * in the other stages a progress bar. The taps go back to the hook as start, cancel or manual
 * download, and its next stage redraws the dialog.
 */
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Button, resolveButtonColors } from '@/components/kit';
import { Overlay } from '@/components/overlays/Overlay';
import { isResumableUpdateError, isTransientDownloadInterruption } from '@/services/device/app-updates/apk';
import type { ReinstallInfo } from '@/services/device/app-updates/update-service';
import { formatBytes } from '@/services/device/device-storage';
import type { ApkDownloadProgress } from '@/stores/apk-download-store';
import { ELEVATION } from '@/theme/elevation';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { DownloadBar } from './DownloadBar';
import { type UpdateStage, usePackageUpdate } from './use-package-update';

/**
 * Typed by stage, so a new stage doesn't compile until it has a title and a message.
 */
const TEXTS: Record<UpdateStage, { title: string; message: string }> = {
  offer: { title: 'Update available', message: 'A new version of Vesk POS is ready. You sign in again afterwards.' },
  preparing: { title: 'Getting ready', message: 'Backing up what has not been uploaded yet.' },
  downloading: { title: 'Downloading update', message: 'If you leave the app, the download waits for you.' },
  paused: { title: 'Download paused', message: 'It will continue from where it stopped when you return to the app.' },
  installing: { title: 'Opening the installer', message: 'Confirm the update when Android asks.' },
};

interface NativeUpdateModalProps {
  /**
   * Passed on to the overlay alone: the hook below is called even while the dialog is hidden.
   */
  visible: boolean;
  updateInfo: ReinstallInfo;
  /**
   * Called from the offer alone, by 'Later' or by dismissing the overlay.
   */
  onDismiss: () => void;
  /**
   * Handed to the hook, which decides when to call it.
   */
  onUpdateComplete: () => void;
}

/** Offers a new package and follows its download. While that runs, the only way out is to cancel it. */
export function NativeUpdateModal({ visible, updateInfo, onDismiss, onUpdateComplete }: NativeUpdateModalProps) {
  const colors = useThemeColor();
  const { stage, progress, problem, start, cancel, downloadManually } = usePackageUpdate(updateInfo, onUpdateComplete);
  const isOffer = stage === 'offer';
  // A problem replaces the stage's title and message but not its body or buttons. After a failure
  // that returns to 'offer', for example, the versions and 'Update now' are there again under the
  // red text. An empty advice leaves the message line out.
  const { title, message } = problem ? { title: 'Update not finished', message: adviceFor(problem) } : TEXTS[stage];

  return (
    <Overlay
      visible={visible}
      onDismiss={isOffer ? onDismiss : () => {}}
      style={[styles.backdrop, { backgroundColor: colors.backdropOverlay }]}
    >
      <View role="alertdialog" aria-label={title} style={[styles.card, { backgroundColor: colors.backgroundStrong }]}>
        {/* A new stage is read from its top. */}
        <ScrollView
          keyboardShouldPersistTaps="handled"
          key={stage}
          persistentScrollbar
          style={styles.scroll}
          contentContainerStyle={styles.content}
        >
          <StageMark stage={stage} />
          <Text role="heading" style={[styles.title, { color: colors.neutralStrong }]}>
            {title}
          </Text>
          {problem ? (
            <Text role="alert" style={[styles.message, { color: colors.danger }]}>
              {problem}
            </Text>
          ) : null}
          {message ? <Text style={[styles.message, { color: colors.neutral }]}>{message}</Text> : null}
          {isOffer ? (
            <Release info={updateInfo} onDownloadManually={() => void downloadManually()} />
          ) : (
            <Progress progress={progress} isWhole={stage === 'installing'} />
          )}
        </ScrollView>
        <View style={styles.buttons}>
          {isOffer ? (
            <>
              <Button
                title="Update now"
                icon={<Icon name="download-outline" size={20} color={resolveButtonColors('primary', colors).text} />}
                onPress={() => void start()}
              />
              <Button variant="ghost" title="Later" onPress={onDismiss} />
            </>
          ) : (
            <Button variant="outline" title="Cancel" disabled={stage === 'installing'} onPress={() => void cancel()} />
          )}
        </View>
      </View>
    </Overlay>
  );
}

/** What the network reports is seldom a word that a cashier can act on. The download's own failures say enough. */
function adviceFor(problem: string): string {
  // Advice is added just for a transient interruption that isn't already one of the resumable
  // errors. The empty string means that the problem's own text stands alone.
  if (isResumableUpdateError(problem) || !isTransientDownloadInterruption(problem)) return '';
  return 'Check your connection. The download goes on from where it stopped.';
}

/**
 * An icon stands for the stages that wait, 'offer' and 'paused'; the others show a spinner. The
 * spinner is hidden from screen readers, as the title already says what is going on.
 */
function StageMark({ stage }: { stage: UpdateStage }) {
  const { primary, primarySoft } = useThemeColor();
  return (
    <View style={[styles.mark, { backgroundColor: primarySoft }]}>
      {stage === 'offer' || stage === 'paused' ? (
        <Icon name={stage === 'offer' ? 'cloud-download-outline' : 'pause'} size={28} color={primary} />
      ) : (
        <ActivityIndicator color={primary} aria-hidden />
      )}
    </View>
  );
}

function Release({ info, onDownloadManually }: { info: ReinstallInfo; onDownloadManually: () => void }) {
  const colors = useThemeColor();
  // Notes that consist of nothing but spaces or line breaks count as none, and the 'What's new'
  // box is left out.
  const notes = info.releaseNotes.trim();
  return (
    <>
      <Text style={[styles.hint, { color: colors.neutral }]}>
        Do not uninstall the app first: that deletes uploads that have not reached the cloud.
      </Text>
      <View>
        <VersionRow label="Your version" version={info.currentVersion} color={colors.neutralStrong} />
        <VersionRow label="New version" version={info.latestVersion} color={colors.success} />
        <Pressable role="link" onPress={onDownloadManually} style={styles.link}>
          <Text style={[styles.label, { color: colors.primary }]}>Download manually</Text>
        </Pressable>
      </View>
      {notes ? (
        <View style={[styles.notes, { backgroundColor: colors.surfaceMuted }]}>
          <Text style={[styles.label, { color: colors.neutral }]}>What's new</Text>
          <Text style={[styles.small, { color: colors.neutralStrong }]}>{notes}</Text>
        </View>
      ) : null}
    </>
  );
}

/**
 * The colour applies to the version alone, so the new one can stand out while both labels look the
 * same.
 */
function VersionRow({ label, version, color }: { label: string; version: string; color: string }) {
  const colors = useThemeColor();
  return (
    <View style={styles.versionRow}>
      <Text style={[styles.small, { color: colors.neutral }]}>{label}</Text>
      <Text style={[styles.figure, { color }]}>{version}</Text>
    </View>
  );
}

/**
 * `progress` is null until the download has reported something; the bar then stands at 0% and the
 * line of sizes is blank.
 */
function Progress({ progress, isWhole }: { progress: ApkDownloadProgress | null; isWhole: boolean }) {
  const colors = useThemeColor();
  // The store's progress is a fraction: 0.426 becomes 43. While the installer opens the bar is
  // full, whatever was reported last.
  const percent = isWhole ? 100 : Math.round((progress?.progress ?? 0) * 100);
  // A size of 0 is dropped rather than shown. With both sizes known the line reads as one 'of' the
  // other; with a total of 0 it shows just the downloaded amount, without 'of'.
  const sizes = progress ? [progress.downloadedBytes, progress.totalBytes].filter((bytes) => bytes > 0) : [];
  return (
    <View style={styles.progress}>
      <View style={styles.progressRow}>
        <View style={styles.bar}>
          <DownloadBar percent={percent} />
        </View>
        <Text style={[styles.figure, styles.percent, { color: colors.neutralStrong }]}>{`${percent}%`}</Text>
      </View>
      {/* A blank keeps the line's height until there are figures. */}
      <Text style={[styles.small, styles.bytes, { color: colors.neutral }]}>
        {sizes.map(formatBytes).join(' of ') || '\u00A0'}
      </Text>
    </View>
  );
}

/**
 * The card can't grow taller than the space it gets, and within it just the scroll area shrinks.
 * Long release notes therefore scroll while the buttons below stay in view. The percentage has a
 * minimum width and digits of equal width, so that the bar beside it keeps its length as the
 * number goes from 9% to 10%.
 */
const styles = StyleSheet.create({
  backdrop: { alignItems: 'center', justifyContent: 'center', paddingHorizontal: 16, paddingVertical: 32 },
  card: { width: '100%', maxWidth: 340, maxHeight: '100%', borderRadius: 20, boxShadow: ELEVATION.dialog },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { padding: 20, paddingBottom: 4, gap: 12 },
  mark: {
    width: 56,
    height: 56,
    borderRadius: 28,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '700', textAlign: 'center' },
  message: { fontSize: FONT_SIZE.md, fontWeight: '400', textAlign: 'center' },
  hint: { fontSize: FONT_SIZE.sm, fontWeight: '400', fontStyle: 'italic', textAlign: 'center' },
  small: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  figure: { fontSize: FONT_SIZE.sm, fontWeight: '700', fontVariant: ['tabular-nums'] },
  versionRow: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', gap: 8, paddingVertical: 4 },
  link: { alignSelf: 'flex-end', justifyContent: 'center', minHeight: 44 },
  notes: { borderRadius: 12, padding: 12, gap: 4 },
  progress: { gap: 4 },
  progressRow: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  bar: { flex: 1 },
  percent: { minWidth: '22%', textAlign: 'right' },
  bytes: { fontVariant: ['tabular-nums'] },
  buttons: { padding: 20, paddingTop: 12, gap: 8 },
});
