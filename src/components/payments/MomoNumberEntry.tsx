import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Banner, KIT_RADIUS, TextField } from '@/components/kit';
import { MOMO_NETWORKS, momoStatusMessageTone } from '@/lib/payments/momo-status';
import type { WalletPrompt, WalletPromptState } from '@/services/sales/online-payments/wallet-prompt';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { PaymentSheetLayout } from './PaymentSheetLayout';
import { StepActions } from './StepActions';
import { useCompactPaymentScreen } from './use-compact-payment-screen';

export interface MomoStageProps {
  prompt: WalletPrompt;
  state: WalletPromptState;
  amountCents: number;
  currency?: string;
  compact?: boolean;
}

export function MomoNumberEntry({ prompt, state, compact }: MomoStageProps) {
  const colors = useThemeColor();
  const metrics = useCompactPaymentScreen(compact);
  const check = () => void prompt.checkWallet();
  return (
    <PaymentSheetLayout
      keyboardAvoiding
      footer={
        <StepActions
          title="Check wallet"
          isBusy={state.isBusy}
          canGoBack
          onPress={check}
          onBack={() => void prompt.leave()}
        />
      }
    >
      <View role="radiogroup" aria-label="Network" style={styles.networks}>
        {MOMO_NETWORKS.map(({ id, name, color, ink }) => {
          const isChosen = id === state.channel;
          return (
            <Pressable
              key={id}
              role="radio"
              accessibilityLabel={name}
              accessibilityState={{ checked: isChosen }}
              disabled={state.isBusy}
              onPress={() => prompt.enter({ channel: id })}
              style={[
                styles.network,
                {
                  minHeight: metrics.momoTileMinHeight,
                  backgroundColor: isChosen ? color : colors.surface,
                  borderColor: isChosen ? color : colors.surfaceBorder,
                },
              ]}
            >
              <Icon name={isChosen ? 'checkmark-circle' : 'ellipse'} size={20} color={isChosen ? ink : color} />
              <AppText variant="sm" weight="semiBold" style={{ color: isChosen ? ink : colors.neutralStrong }}>
                {name}
              </AppText>
            </Pressable>
          );
        })}
      </View>
      <TextField
        label="MoMo number"
        autoFocus={!state.phone}
        inputMode="tel"
        autoComplete="off"
        placeholder="024 000 0000"
        value={state.phone}
        editable={!state.isBusy}
        onChangeText={(phone) => prompt.enter({ phone })}
        onSubmitEditing={check}
        inputStyle={{ minHeight: metrics.momoPhoneMinHeight, fontSize: FONT_SIZE.xl }}
      />
      {state.message ? (
        <Banner tone={momoStatusMessageTone(state.message) === 'error' ? 'danger' : 'warning'}>{state.message}</Banner>
      ) : null}
    </PaymentSheetLayout>
  );
}

const styles = StyleSheet.create({
  networks: { flexDirection: 'row', gap: 8 },
  network: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.card,
  },
});
