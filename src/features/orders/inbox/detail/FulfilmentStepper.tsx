import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { useFulfillmentVisual } from '@/components/orders/FulfillmentStatusMark';
import { type FulfillmentStage, STAGE_ORDER, stageRank } from '@/lib/orders/fulfillment-stages';
import { useThemeColor } from '@/theme/theme-store';

interface StepperProps {
  current: FulfillmentStage;
  picked: FulfillmentStage | null;
  onPick(stage: FulfillmentStage): void;
}

/** The order's way. Picking a later step offers the action that leads there. */
export function FulfilmentStepper(props: StepperProps) {
  return (
    <View role="group" accessibilityLabel="Fulfilment steps" style={styles.steps}>
      {STAGE_ORDER.map((stage) => (
        <Step key={stage} stage={stage} {...props} />
      ))}
    </View>
  );
}

function Step({ stage, current, picked, onPick }: StepperProps & { stage: FulfillmentStage }) {
  const colors = useThemeColor();
  const { label, icon, color } = useFulfillmentVisual(stage);
  const ahead = stageRank(stage) - stageRank(current);
  const isPicked = ahead > 0 && stage === picked;
  const mark =
    ahead > 0
      ? { backgroundColor: colors.surface, borderColor: isPicked ? colors.primary : colors.surfaceBorder }
      : { backgroundColor: color, borderColor: color };
  return (
    <Pressable
      role="button"
      accessibilityLabel={`${label}${ahead === 0 ? ', current step' : ' step'}`}
      onPress={() => onPick(stage)}
      style={styles.step}
    >
      {stage === 'delivered' ? null : (
        <View style={[styles.connector, { backgroundColor: ahead < 0 ? color : colors.surfaceBorder }]} />
      )}
      <View style={[styles.mark, mark]}>
        <Icon
          name={ahead < 0 ? 'checkmark' : icon}
          size={16}
          color={ahead > 0 ? colors.neutral : colors.primaryOnSurface}
        />
      </View>
      <Text
        numberOfLines={2}
        style={[
          styles.label,
          { color: ahead > 0 ? colors.neutral : colors.neutralStrong, fontWeight: ahead === 0 ? '700' : '400' },
        ]}
      >
        {label}
      </Text>
    </Pressable>
  );
}

const MARK = 32;

const styles = StyleSheet.create({
  steps: { flexDirection: 'row' },
  step: { flex: 1, alignItems: 'center', gap: 4 },
  connector: { position: 'absolute', top: MARK / 2 - 1, left: '50%', width: '100%', height: 2 },
  mark: {
    width: MARK,
    height: MARK,
    borderRadius: MARK / 2,
    borderWidth: 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  // Six words side by side on a phone. In a browser a text with a number of lines is no wider than its place by itself.
  label: { fontSize: 10, textAlign: 'center', width: '120%', maxWidth: '120%' },
});
