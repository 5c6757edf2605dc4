/*
 * Asks the user to classify products, either as a dialog over the screen or as a banner within it.
 * Neither keeps any state: the parent decides when they show and gets each choice through a
 * callback. The dialog picks its sentence by context, while the banner has just one.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Banner, Button } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { Overlay } from '@/components/overlays/Overlay';
import { ELEVATION } from '@/theme/elevation';
import { useThemeColor } from '@/theme/theme-store';

const TITLE = 'Classify your products';

/**
 * Shared by the dialog at the till and the banner, so a change of wording shows in both.
 */
const FOR_THE_MARKETPLACE =
  'To be found on the marketplace, a product needs a platform subcategory. You can sell without.';

/**
 * The keys are also the type of the context prop: a new place needs only its entry here to be
 * accepted.
 */
const MESSAGES = {
  pos: FOR_THE_MARKETPLACE,
  'add-product': 'Each product needs a platform subcategory so it appears correctly on the marketplace.',
  inventory: 'Assign platform subcategories to your products. This is required for marketplace listings.',
};

/**
 * Each sentence serves as the key of its row, so no two may be the same.
 */
const BENEFITS = [
  'Correct marketplace category browse',
  'Faster product search at checkout',
  'Shelf labels stay optional for staff',
];

interface CategorySetupPromptProps {
  visible: boolean;
  onSetupNow: () => void;
  /**
   * Without it there is no skip button, and a blocking prompt leaves that button out even if it is
   * given.
   */
  onSkip?: () => void;
  /**
   * Called for the setup and skip buttons as well as for leaving the overlay, so it can't be read
   * as a no. Put there only what closes the prompt.
   */
  onDismiss: () => void;
  /** Classifying is the only way on. */
  isBlocking?: boolean;
  context?: keyof typeof MESSAGES;
}

export function CategorySetupPrompt({
  visible,
  onSetupNow,
  onSkip,
  onDismiss,
  isBlocking = false,
  context = 'inventory',
}: CategorySetupPromptProps) {
  // While the prompt is blocking, the overlay gets a function that does nothing in place of
  // onDismiss. The setup button still calls the real one, so it is the one way to close the prompt
  // from inside.
  const colors = useThemeColor();
  return (
    <Overlay
      visible={visible}
      label={TITLE}
      onDismiss={isBlocking ? () => {} : onDismiss}
      style={[styles.backdrop, { backgroundColor: colors.backdropOverlay }]}
    >
      <View style={[styles.card, { backgroundColor: colors.backgroundStrong }]}>
        <View style={[styles.badge, { backgroundColor: colors.primarySoft }]}>
          <Icon name="pricetags" size={36} color={colors.primary} />
        </View>
        <AppText
          role="heading"
          variant="lg"
          weight="semiBold"
          style={[styles.centred, { color: colors.neutralStrong }]}
        >
          {TITLE}
        </AppText>
        <AppText style={[styles.centred, { color: colors.neutral }]}>{MESSAGES[context]}</AppText>
        {BENEFITS.map((benefit) => (
          <View key={benefit} style={styles.benefit}>
            <Icon name="checkmark-circle" size={20} color={colors.success} />
            <AppText variant="sm" style={[styles.words, { color: colors.neutralStrong }]}>
              {benefit}
            </AppText>
          </View>
        ))}
        <Button
          title="Classify Products"
          icon={<Icon name="create-outline" size={20} color={colors.primaryOnSurface} />}
          onPress={() => {
            // Closes first and sets up second, so whatever onSetupNow opens or changes comes after
            // the parent has been told to hide the prompt.
            onDismiss();
            onSetupNow();
          }}
        />
        {onSkip && !isBlocking ? (
          <Button
            variant="ghost"
            title="Skip for Now"
            onPress={() => {
              // The other way round from setup: the skip is reported before the closing, so the
              // parent hears of it while it still counts the prompt as open.
              onSkip();
              onDismiss();
            }}
          />
        ) : null}
      </View>
    </Overlay>
  );
}

export function CategorySetupBanner({ onSetupNow, onDismiss }: { onSetupNow: () => void; onDismiss?: () => void }) {
  return (
    <Banner tone="warning" title={TITLE} onDismiss={onDismiss}>
      <Hint>{FOR_THE_MARKETPLACE}</Hint>
      <Button size="sm" variant="secondary" title="Classify Now" onPress={onSetupNow} style={styles.inBanner} />
    </Banner>
  );
}

const styles = StyleSheet.create({
  backdrop: { alignItems: 'center', justifyContent: 'center', padding: 24 },
  card: { width: '100%', maxWidth: 400, borderRadius: 20, padding: 24, gap: 12, boxShadow: ELEVATION.dialog },
  badge: {
    width: 80,
    height: 80,
    borderRadius: 40,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
  },
  centred: { textAlign: 'center' },
  benefit: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  words: { flex: 1 },
  inBanner: { alignSelf: 'flex-start', marginTop: 8 },
});
