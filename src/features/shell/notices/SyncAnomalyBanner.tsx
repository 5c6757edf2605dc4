/*
 * Turns the state of the sync anomaly store into a coloured banner with a sentence, a note on
 * progress and two or three buttons. Severity and failing uploads choose the fill, the resolution
 * state chooses the note. Each button goes through the store's hideResolutionSheet; two of them
 * also start a sync or open the status screen.
 */
import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { getAnomalyBannerMessage } from '@/lib/sync/drift/anomaly-wording';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { type ResolutionState, useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { getColor } from '@/theme/palettes';
import { useTopBarPadding } from '@/theme/safe-area';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * A state without an entry gives undefined, and withProgress then leaves the sentence as it is.
 */
const PROGRESS: Partial<Record<ResolutionState, string>> = {
  checking: 'Checking now…',
  in_progress: 'Repair in progress…',
};

/** The light palette's in the dark too: white stands on these. */
const FILL = { warn: getColor('primary'), error: getColor('danger') };
/**
 * Must stay a six-digit hex colour: the banner's border appends 66 to it as the alpha, which makes
 * it 40% opaque.
 */
const INK = getColor('surface');

/** Says which data on this till differs from the server's, while the till mends it. */
export function SyncAnomalyBanner({ isTopmost }: { isTopmost: boolean }) {
  const top = useTopBarPadding(0);
  const anomaly = useSyncAnomalyStore();
  const { anomalyDetails, hideResolutionSheet } = anomaly;

  // Missing details, a missing count and a count of 0 all give false; a count of 3 gives true.
  const areUploadsFailing = Boolean(anomalyDetails?.pendingErrorsCount);
  // Failing uploads force the error colour whatever the severity says.
  const fill = anomaly.anomalySeverity === 'error' || areUploadsFailing ? FILL.error : FILL.warn;
  const message = getAnomalyBannerMessage(anomalyDetails);
  const progress = PROGRESS[anomaly.resolutionState];
  // Serves both the spoken label and the visible text, so the two can't disagree about progress.
  // While checking, "A." becomes "A. Checking now…"; without a note it stays "A."
  const withProgress = (text: string) => (progress ? `${text} ${progress}` : text);

  function tryAgain() {
    // Clears an earlier snooze and asks for no new one, unlike the cross, which calls
    // hideResolutionSheet without options.
    anomaly.clearDismissSnooze();
    hideResolutionSheet({ snooze: false });
    // Not awaited: the press is over at once, and the outcome isn't read here.
    void triggerForegroundSync('manual');
  }

  function openStatus() {
    // Hides first, because the banner stands above the screens and would otherwise stay over the
    // one that opens.
    hideResolutionSheet({ snooze: false });
    router.push('/settings/sync-status');
  }

  // While uploads fail the cross is left out, so the banner offers only a new try or the status
  // screen.
  return (
    <View
      role="status"
      accessibilityLabel={withProgress(message)}
      style={[styles.banner, { paddingTop: isTopmost ? top : 0, backgroundColor: fill }]}
    >
      <View style={styles.message}>
        <Icon name="sync" size={20} color={INK} />
        <Text numberOfLines={3} style={styles.text}>
          {withProgress(`${message} You can still take sales.`)}
        </Text>
      </View>
      <View style={styles.actions}>
        <Action text="Try again" label="Try sync again" onPress={tryAgain} />
        <Action text="Status" label="Open Sync status" onPress={openStatus} />
        {areUploadsFailing ? null : <Action label="Dismiss" onPress={() => hideResolutionSheet()} />}
      </View>
    </View>
  );
}

/** Without a text it is the cross that closes the banner. */
function Action({ text, label, onPress }: { text?: string; label: string; onPress: () => void }) {
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={({ pressed }) => [styles.action, pressed && styles.pressed]}
    >
      {text ? <Text style={[styles.text, styles.link]}>{text}</Text> : <Icon name="close" size={20} color={INK} />}
    </Pressable>
  );
}

/**
 * The message asks for 300 before it shares its row. Where that leaves no room the buttons wrap
 * onto a second row, and the automatic left margin keeps them at the right edge.
 */
const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    paddingLeft: 16,
    paddingRight: 4,
    // The register's header below has the same colour.
    borderBottomWidth: 1,
    borderBottomColor: `${INK}66`,
  },
  message: {
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 300,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingVertical: 8,
  },
  text: { flexShrink: 1, fontSize: FONT_SIZE.sm, fontWeight: '700', lineHeight: 20, color: INK },
  link: { textDecorationLine: 'underline' },
  actions: { flexDirection: 'row', marginLeft: 'auto' },
  action: {
    minWidth: TOUCH_TARGET,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    alignItems: 'center',
    justifyContent: 'center',
    outlineColor: INK,
    outlineOffset: -3,
  },
  pressed: { opacity: OPACITY.pressed },
});
