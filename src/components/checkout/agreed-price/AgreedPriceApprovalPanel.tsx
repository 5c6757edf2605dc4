/*
 * Asks somebody who may approve dynamic prices for their passcode. The approver row sets who is
 * asked, the digits go through `type`, and the last digit starts the check without a separate
 * button. A passed check hands the approval to the parent, which decides what comes next; a failed
 * one empties the entry and shows the reason. Without a possible approver, the panel shows a
 * message and no entry.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { PasscodeEntry } from '@/components/account/PasscodeEntry';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Card } from '@/components/kit';
import { Initials } from '@/components/kit/Initials';
import { FigureRow } from '@/components/payments/FigureRow';
import type { AgreedPriceApproval } from '@/lib/cart/records';
import type { PricingLine } from '@/lib/checkout/pricing-lines';
import { formatCurrency } from '@/lib/money';
import { messageOr } from '@/lib/values/error-message';
import { type Approver, approveWithPasscode } from '@/services/sales/checkout/agreed-prices';
import { touchSlop } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * Reaching this length starts the check and also marks the panel as busy.
 */
const PASSCODE_LENGTH = 6;
/**
 * Also the corner radius of the smaller close button: a radius of at least half the side gives a
 * full circle, and 64 is more than half of 36.
 */
const AVATAR = 64;
const CLOSE = 36;

interface AgreedPriceApprovalPanelProps {
  storeId: string;
  managers: readonly Approver[];
  /**
   * Takes the place of the guidance text when it is set.
   */
  loadError: string | null;
  /** The prices to approve, when they are already set. */
  asked: readonly PricingLine[] | null;
  currency: string;
  /**
   * Gets the approval after the passcode has been accepted. The panel does not close itself.
   */
  onApproved(approval: AgreedPriceApproval): void;
  onClose(): void;
}

export function AgreedPriceApprovalPanel(props: AgreedPriceApprovalPanelProps) {
  const { storeId, managers, loadError, asked, currency, onApproved, onClose } = props;
  const colors = useThemeColor();
  // Null until somebody taps a name. The id is kept rather than the object, so the choice survives
  // a reload of `managers` that brings new objects.
  const [memberId, setMemberId] = useState<string | null>(null);
  const [digits, setDigits] = useState('');
  const [refusal, setRefusal] = useState<string | null>(null);
  // Falls back to the first person, also when the chosen one has dropped out of the list. It is
  // undefined just for an empty list, and then no passcode can be entered.
  const selected = managers.find((manager) => manager.memberId === memberId) ?? managers[0];
  // Derived from the digits, so it needs no flag of its own. It turns true with the sixth digit
  // and false when a failure clears them. After a success the digits stay, which keeps the entry
  // busy until the parent replaces the panel.
  const isChecking = digits.length === PASSCODE_LENGTH;

  // Handles the whole entry as it now stands, not a single key. A new entry takes the old refusal
  // away before a check can set another.
  function type(typed: string) {
    setDigits(typed);
    setRefusal(null);
    if (typed.length < PASSCODE_LENGTH || !selected) return;
    // Passes `typed`, because `digits` still holds the entry of the last render here. The second
    // argument of `then` handles a failed check, but not an error thrown by `onApproved` itself.
    approveWithPasscode(storeId, selected, typed).then(onApproved, (error) => {
      // Clearing the digits ends the busy state, so the same person can try again at once. The
      // refusal stays on screen until the next key.
      setDigits('');
      setRefusal(messageOr(error, 'The passcode could not be checked. Try again.'));
    });
  }

  const guidance = selected
    ? 'Someone who can set dynamic prices enters their passcode. Your sale stays on your account.'
    : 'Nobody on this outlet can approve dynamic pricing.';
  // The entry takes a function as its child, which receives the passcode part and places the
  // approver row above it. Prices in `asked` are listed first, so the approver sees what they
  // agree to; null adds no rows.
  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.page}>
      <Card style={styles.card}>
        <View>
          <AppText variant="sm" weight="semiBold" uppercase style={{ color: colors.neutral }}>
            Approval needed
          </AppText>
          <AppText role="heading" variant="lg" weight="bold" style={{ color: colors.neutralStrong }}>
            Dynamic Pricing
          </AppText>
        </View>
        <AppText variant="sm" style={{ color: loadError ? colors.danger : colors.neutral }}>
          {loadError ?? guidance}
        </AppText>
        {asked?.map((line) => (
          <FigureRow key={line.id} label={line.name} figure={formatCurrency(line.unitPriceCents, currency)} />
        ))}
        {selected ? (
          <PasscodeEntry
            digits={digits}
            error={refusal}
            isBusy={isChecking}
            onChange={type}
            hint={`${selected.label} · ${selected.role}`}
          >
            {(passcode) => (
              <>
                <ScrollView
                  keyboardShouldPersistTaps="handled"
                  horizontal
                  role="radiogroup"
                  aria-label="Approver"
                  contentContainerStyle={styles.approvers}
                >
                  {managers.map((manager) => (
                    <ApproverMark
                      key={manager.memberId}
                      label={manager.label}
                      isSelected={manager === selected}
                      onPress={() => {
                        // A check under way belongs to the person selected when it began.
                        // Switching now would show another name beside its result, and clearing
                        // the digits would end the busy state too early.
                        if (isChecking) return;
                        setMemberId(manager.memberId);
                        // Digits meant for one person must not count for the next. The empty entry
                        // also removes the refusal and is too short to start a check.
                        type('');
                      }}
                    />
                  ))}
                </ScrollView>
                {passcode}
              </>
            )}
          </PasscodeEntry>
        ) : null}
        <View style={styles.corner}>
          <Pressable
            role="button"
            accessibilityLabel="Close Dynamic Pricing"
            hitSlop={touchSlop(CLOSE)}
            onPress={onClose}
            style={[styles.circle, { width: CLOSE, height: CLOSE, backgroundColor: colors.surfaceMuted }]}
          >
            <Icon name="close" size={20} color={colors.neutralStrong} />
          </Pressable>
        </View>
      </Card>
    </ScrollView>
  );
}

/**
 * One choice in the approver row. The caller compares with `selected`, which has a fallback, so
 * the first person is marked before anyone is tapped.
 */
function ApproverMark({ label, isSelected, onPress }: { label: string; isSelected: boolean; onPress(): void }) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="radio"
      accessibilityLabel={label}
      accessibilityState={{ checked: isSelected }}
      onPress={onPress}
      style={styles.approver}
    >
      <View
        style={[styles.circle, styles.avatar, { backgroundColor: isSelected ? colors.primary : colors.primarySoft }]}
      >
        <Initials
          name={label}
          within={AVATAR}
          fontSize={FONT_SIZE.lg}
          color={isSelected ? colors.primaryOnSurface : colors.primary}
        />
      </View>
      <AppText
        variant="sm"
        weight={isSelected ? 'bold' : 'regular'}
        numberOfLines={2}
        style={[styles.name, { color: colors.neutralStrong }]}
      >
        {label}
      </AppText>
    </Pressable>
  );
}

/**
 * `corner` is taken out of the layout, so the close button lies over the card without moving the
 * heading. The fixed width of `approver` keeps names of different lengths in even columns, and its
 * text may wrap to two lines.
 */
const styles = StyleSheet.create({
  page: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 12 },
  card: { width: '100%', maxWidth: 420, gap: 8 },
  corner: { position: 'absolute', top: 16, right: 16 },
  circle: { alignItems: 'center', justifyContent: 'center', borderRadius: AVATAR },
  avatar: { width: AVATAR, height: AVATAR },
  approvers: { flexGrow: 1, justifyContent: 'center', gap: 8, padding: 4 },
  approver: { width: 120, alignItems: 'center', gap: 4 },
  name: { textAlign: 'center' },
});
