import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Banner, Button, TextField } from '@/components/kit';
import { usePlace } from '@/components/place';
import { formatItemQuantity } from '@/lib/orders/order-texts';
import { isShort, withinOrdered } from '@/lib/orders/short-pick';
import { enteredQuantity } from '@/lib/quantities/entry';
import { typedWeight } from '@/lib/quantities/typed-weight';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { OrderText } from './OrderText';

// The two ways in which a line is worked on: it is ticked off, or it is said how much of it is there.

interface TickRowProps {
  name: string;
  accessibilityLabel?: string;
  isTicked: boolean;
  /** Without it the tick stands as it is. */
  onToggle?(): void;
  /** Stand under the name, and at the row's end. */
  children?: ReactNode;
  trailing?: ReactNode;
}

export function TickRow({ name, accessibilityLabel, isTicked, onToggle, children, trailing }: TickRowProps) {
  const colors = useThemeColor();
  const style = [styles.line, styles.row, { borderColor: colors.surfaceBorder }];
  const content = (
    <>
      <Icon
        name={isTicked ? 'checkmark-circle' : 'ellipse-outline'}
        size={26}
        color={isTicked ? colors.primary : colors.neutral}
      />
      <View style={styles.fill}>
        <OrderText as="strong" numberOfLines={2}>
          {name}
        </OrderText>
        {children}
      </View>
      <View style={styles.end}>{trailing}</View>
    </>
  );
  if (!onToggle) return <View style={style}>{content}</View>;
  return (
    <Pressable
      role="checkbox"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ checked: isTicked }}
      onPress={onToggle}
      style={style}
    >
      {content}
    </Pressable>
  );
}

export interface SupplyDraft {
  quantity?: number;
  reason?: string;
}

interface SupplyRowProps {
  name: string;
  note: string;
  ordered: number;
  draft?: SupplyDraft;
  onChange(draft: SupplyDraft): void;
}

export function SupplyRow({ name, note, ordered, draft = {}, onChange }: SupplyRowProps) {
  const colors = useThemeColor();
  const { quantity = ordered, reason = '' } = draft;
  const [isOver, setIsOver] = useState(false);
  const [text, setText] = useState<string | null>(null);
  const step = (title: string, verb: string, by: number) => (
    <Button
      title={title}
      accessibilityLabel={`${verb} ${name}`}
      variant="secondary"
      onPress={() => {
        setIsOver(false);
        // On a phone the press leaves the focus in the field.
        setText(null);
        onChange({ reason, quantity: withinOrdered(quantity + by, ordered) });
      }}
      style={styles.step}
    />
  );
  return (
    <View style={[styles.line, { borderColor: colors.surfaceBorder }]}>
      <View style={[styles.row, styles.tight]}>
        <View style={styles.fill}>
          {/* On a phone two lines would leave out the size, by which a product is told from its sister. */}
          <OrderText as="strong" numberOfLines={4}>
            {name}
          </OrderText>
          <OrderText as="note">{note}</OrderText>
        </View>
        {step('−', 'Decrease', -1)}
        <TypedSupply
          name={name}
          ordered={ordered}
          text={text ?? formatItemQuantity(quantity)}
          onText={setText}
          onChange={(typed) => {
            setIsOver(isShort(ordered, typed));
            onChange({ reason, quantity: withinOrdered(typed, ordered) });
          }}
        />
        {step('+', 'Increase', 1)}
      </View>
      {isOver ? (
        <Banner tone="warning">
          {`${formatItemQuantity(ordered)} ${ordered === 1 ? 'was' : 'were'} ordered, so that counts as all of it. For a part of a pack type a part: half of one is 0.5.`}
        </Banner>
      ) : null}
      {isShort(quantity, ordered) ? (
        <TextField
          accessibilityLabel={WHY_SHORT}
          placeholder={WHY_SHORT}
          value={reason}
          maxLength={200}
          onChangeText={(text) => onChange({ quantity, reason: text })}
        />
      ) : null}
    </View>
  );
}

/** Nobody steps from 200 down to 80. */
function TypedSupply({
  name,
  ordered,
  text,
  onText,
  onChange,
}: {
  name: string;
  ordered: number;
  text: string;
  /** As it is typed, and nothing once the field is left. */
  onText(text: string | null): void;
  onChange(typed: number): void;
}) {
  const { currencyCode } = usePlace();
  return (
    <TextField
      accessibilityLabel={`Supplied ${name}`}
      inputMode="decimal"
      selectTextOnFocus
      maxLength={9}
      value={text}
      onChangeText={(typed) => {
        onText(typed);
        const grouped = enteredQuantity(typed);
        // Where so many weren't ordered, "1,250" is what a scale says.
        const isWeight = grouped !== null && grouped > ordered;
        const read = isWeight ? enteredQuantity(typedWeight(typed, currencyCode)) : grouped;
        if (read !== null) onChange(read);
      }}
      onBlur={() => onText(null)}
      containerStyle={styles.quantity}
      inputStyle={styles.figure}
    />
  );
}

const WHY_SHORT = "Why can't you supply this?";

const styles = StyleSheet.create({
  line: { gap: 8, paddingVertical: 12, borderTopWidth: 1, minHeight: TOUCH_TARGET },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  tight: { gap: 4 },
  fill: { flex: 1 },
  end: { alignItems: 'flex-end' },
  step: { width: TOUCH_TARGET, paddingHorizontal: 0 },
  quantity: { width: 88 },
  figure: { textAlign: 'center', fontWeight: '600', fontVariant: ['tabular-nums'] },
});
