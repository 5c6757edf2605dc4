import { StyleSheet } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Button, Card } from '@/components/kit';
import { Overlay } from '@/components/overlays/Overlay';
import { sanitizeTillPartnerChoices } from '@/lib/cart/persona';
import { useCartStore } from '@/stores/cart/cart-store';
import { ELEVATION } from '@/theme/elevation';
import { useThemeColor } from '@/theme/theme-store';

const TITLE = 'Choose a partnership';

/** Has no way out but a choice: the sale has no prices without one. */
export function TillPersonaPicker() {
  const colors = useThemeColor();
  const isRequired = useCartStore((cart) => cart.partnerChoiceRequired);
  const choices = sanitizeTillPartnerChoices(useCartStore((cart) => cart.partnerChoices));
  const setSalePartnerId = useCartStore((cart) => cart.setSalePartnerId);
  if (!isRequired || choices.length < 2) return null;
  return (
    <Overlay
      label={TITLE}
      arrowKeys
      onDismiss={() => {}}
      style={[styles.backdrop, { backgroundColor: colors.backdropOverlay }]}
    >
      <Card style={styles.card}>
        <AppText role="heading" variant="lg" weight="semiBold" style={{ color: colors.neutralStrong }}>
          {TITLE}
        </AppText>
        <AppText style={{ color: colors.neutral }}>
          This customer is in more than one partnership. Prices use the one you pick.
        </AppText>
        {choices.map(({ partnerId, partnerName }) => (
          <Button key={partnerId} variant="outline" title={partnerName} onPress={() => setSalePartnerId(partnerId)} />
        ))}
      </Card>
    </Overlay>
  );
}

const styles = StyleSheet.create({
  backdrop: { alignItems: 'center', justifyContent: 'center', padding: 16 },
  card: { width: '100%', maxWidth: 420, gap: 12, boxShadow: ELEVATION.dialog },
});
