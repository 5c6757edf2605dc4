import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { formatCurrency } from '@/lib/money';
import { momoFailureGlance, momoNetworkTheme } from '@/lib/payments/momo-status';
import { OPACITY } from '@/theme/interaction';
import { PAYMENT_FIELD } from '@/theme/payment-fields';
import type { MomoStageProps } from './MomoNumberEntry';
import { useCompactPaymentScreen } from './use-compact-payment-screen';

interface Action {
  title: string;
  onPress(): void;
}

interface Scene {
  field: string;
  icon: IconName;
  headline: string;
  main?: Action;
  second?: Action;
  wayOut?: Action;
}

function sceneOf({ prompt, state }: MomoStageProps): Scene {
  const back = { title: 'Back', onPress: () => void prompt.leave() };
  const send = () => void prompt.promptCustomer();
  const toForm = () => prompt.backToForm();
  switch (state.stage) {
    case 'waiting':
      return {
        field: PAYMENT_FIELD.waiting,
        icon: 'phone-portrait-outline',
        headline: 'Waiting for approval',
        second: { title: 'Check now', onPress: () => void prompt.checkNow() },
        wayOut: back,
      };
    case 'failed':
      return {
        field: PAYMENT_FIELD.failed,
        icon: state.isInterrupted ? 'cloud-offline-outline' : 'close',
        // Without an answer nobody knows that it wasn't paid.
        headline: state.isInterrupted ? 'No answer yet' : momoFailureGlance(state.message),
        main: state.isInterrupted
          ? { title: 'Retry this attempt', onPress: send }
          : { title: 'Try again', onPress: toForm },
        wayOut: back,
      };
    case 'review':
      return { field: PAYMENT_FIELD.review, icon: 'alert', headline: 'Do not charge again', main: back };
    case 'paid':
      return { field: PAYMENT_FIELD.paid, icon: 'checkmark', headline: 'Paid' };
    default:
      return {
        field: PAYMENT_FIELD.waiting,
        icon: 'person-outline',
        headline: state.wallet?.name ?? '',
        main: { title: 'Name matches, send prompt', onPress: send },
        second: { title: 'Change number', onPress: toForm },
        wayOut: back,
      };
  }
}

export function MomoChargeStage(props: MomoStageProps) {
  const { state, amountCents, currency, compact } = props;
  const { field, icon, headline, main, second, wayOut } = sceneOf(props);
  const metrics = useCompactPaymentScreen(compact);
  const { top, bottom } = useSafeAreaInsets();
  const network = momoNetworkTheme(state.channel);
  // The name is what matters while it is confirmed, and it comes with one button more.
  const scale = state.stage === 'verified' ? 0.6 : 1;
  const round = (size: number) => ({ width: size * scale, height: size * scale, borderRadius: size });
  const button = (action: Action | undefined, look: object, ink: string, spins = false) =>
    action ? (
      <Pressable
        role="button"
        accessibilityLabel={action.title}
        // A prompt that the line holds up holds nobody here.
        disabled={state.isBusy && (action !== wayOut || state.stage === 'waiting')}
        onPress={action.onPress}
        style={({ pressed }) => [styles.button, look, pressed && { opacity: OPACITY.pressed }]}
      >
        {spins ? (
          <ActivityIndicator color={ink} />
        ) : (
          <AppText weight="semiBold" style={[styles.centred, { color: ink }, action === wayOut && styles.underlined]}>
            {action.title}
          </AppText>
        )}
      </Pressable>
    ) : null;

  return (
    <View style={[styles.stage, { backgroundColor: field, paddingTop: top, paddingBottom: bottom + 12 }]}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.scene} aria-live="polite">
        <View style={[styles.middle, round(metrics.resultWaitingRingSize), { backgroundColor: PAYMENT_FIELD.ring }]}>
          <View style={[styles.middle, round(metrics.resultIconBadgeSize), { backgroundColor: PAYMENT_FIELD.ink }]}>
            <Icon name={icon} size={metrics.resultWaitingIconSize * scale} color={field} />
          </View>
        </View>
        <AppText
          role="heading"
          variant={null}
          weight="bold"
          style={[styles.words, { fontSize: metrics.walletNameFontSize }]}
        >
          {headline}
        </AppText>
        <AppText variant={null} weight="bold" style={[styles.words, { fontSize: metrics.resultAmountFontSize }]}>
          {formatCurrency(amountCents, currency)}
        </AppText>
        <View style={[styles.pill, { backgroundColor: network.color }]}>
          <AppText variant="sm" weight="semiBold" style={{ color: network.ink }}>
            {network.name} · {state.phone}
          </AppText>
        </View>
        {state.message ? <AppText style={styles.words}>{state.message}</AppText> : null}
        {state.stage === 'waiting' ? <ActivityIndicator aria-hidden color={PAYMENT_FIELD.ink} /> : null}
      </ScrollView>
      <View style={styles.actions}>
        {button(
          main,
          { minHeight: metrics.actionButtonMinHeight, backgroundColor: PAYMENT_FIELD.ink },
          field,
          state.isBusy,
        )}
        {button(second, [styles.outlined, { minHeight: metrics.actionButtonMinHeight }], PAYMENT_FIELD.ink)}
        {button(wayOut, { minHeight: metrics.momoBackMinHeight }, PAYMENT_FIELD.ink)}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  stage: { flex: 1 },
  scene: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 16 },
  middle: { alignItems: 'center', justifyContent: 'center' },
  words: { color: PAYMENT_FIELD.ink, textAlign: 'center', maxWidth: 420 },
  centred: { textAlign: 'center' },
  underlined: { textDecorationLine: 'underline' },
  pill: { paddingHorizontal: 12, paddingVertical: 4, borderRadius: KIT_RADIUS.pill },
  actions: { alignSelf: 'center', width: '100%', maxWidth: 480, gap: 8, paddingHorizontal: 16 },
  button: {
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 16,
    borderRadius: KIT_RADIUS.control,
    outlineColor: PAYMENT_FIELD.ink,
  },
  outlined: { borderWidth: 1, borderColor: PAYMENT_FIELD.ink },
});
