/*
 * Draws one tappable row of the wizard, with an icon, a label, an optional badge, a description
 * and a mark at the end. It holds no state: the parent says what is selected and reacts to the
 * press.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Card, StatusBadge } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, IconTile, Label, layout } from '../parts';

interface ChoiceProps {
  icon: IconName;
  label: string;
  description: string;
  badge?: string;
  /** Left out where the choice leads on at once. */
  selected?: boolean;
  onPress: () => void;
}

export function Choice({ icon, label, description, badge, selected, onPress }: ChoiceProps) {
  const colors = useThemeColor();
  // Undefined and false differ here: without a value the row gets an arrow, with false an empty
  // circle, with true a check mark. Passing false for a row that leads on would make it look like
  // an option.
  const mark = selected === undefined ? 'chevron-forward' : selected ? 'checkmark-circle' : 'ellipse-outline';
  return (
    <Card selected={selected} padded={false} onPress={onPress} style={[layout.row, styles.card]}>
      <IconTile icon={icon} />
      <View style={layout.fill}>
        <View style={layout.wrap}>
          <Label>{label}</Label>
          {badge ? <StatusBadge tone="success" label={badge} /> : null}
        </View>
        <Hint>{description}</Hint>
      </View>
      <Icon name={mark} size={20} color={selected ? colors.primary : colors.neutralSubtle} />
    </Card>
  );
}

const styles = StyleSheet.create({ card: { padding: 12 } });
