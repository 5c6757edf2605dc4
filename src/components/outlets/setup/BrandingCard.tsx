/*
 * Shows one branding picture of an outlet, logo or banner, with the buttons to replace it. The
 * card holds no state: picture, progress and lock come in as props, and a press only reports the
 * wanted source through onPick. Titles, hints and crop label come from STORE_BRANDING_CONFIG,
 * while the kind decides layout, placeholder and whether the camera is offered.
 */
import { ActivityIndicator, Image, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Button, KIT_RADIUS, StatusBadge } from '@/components/kit';
import { SignupSection, SignupText } from '@/components/signup';
import { API_BASE_URL } from '@/constants/api';
import { withServerHost } from '@/lib/catalog/product-images';
import { type BrandingKind, type BrandingSource, STORE_BRANDING_CONFIG } from '@/services/settings/store-branding';
import { useThemeColor } from '@/theme/theme-store';

interface BrandingCardProps {
  kind: BrandingKind;
  /**
   * May be a picture just picked on the device or the URL of an uploaded one; null shows the
   * placeholder.
   */
  imageUri: string | null;
  isUploading: boolean;
  /**
   * Locks the buttons of this card even when the upload belongs to the other one, so it is
   * separate from isUploading.
   */
  disabled: boolean;
  onPick: (source: BrandingSource) => void;
}

export function BrandingCard({ kind, imageUri, isUploading, disabled, onPick }: BrandingCardProps) {
  const colors = useThemeColor();
  const { title, aspectLabel, hint } = STORE_BRANDING_CONFIG[kind];
  const isLogo = kind === 'logo';
  // The card's title is added to the spoken label, because "Choose photo" appears on both cards
  // and would sound the same on each.
  const button = (label: string, source: BrandingSource) => (
    <Button
      variant="secondary"
      size="sm"
      title={label}
      accessibilityLabel={`${label}: ${title}`}
      disabled={disabled}
      onPress={() => onPick(source)}
      style={styles.button}
    />
  );
  // The order inside the frame matters: the spinner comes after the picture and fills the frame,
  // so its backdrop dims the preview during an upload.
  return (
    <SignupSection title={title} helper={hint} badge={<StatusBadge label={`${aspectLabel} crop`} />}>
      <View style={isLogo ? styles.beside : styles.below}>
        <View
          style={[
            styles.frame,
            isLogo ? styles.logo : styles.banner,
            { backgroundColor: colors.surfaceAccent, borderColor: colors.primaryBorder },
          ]}
        >
          {imageUri ? (
            <Image
              source={{ uri: withServerHost(imageUri, API_BASE_URL) }}
              accessibilityLabel={title}
              resizeMode="cover"
              style={StyleSheet.absoluteFill}
            />
          ) : isLogo ? (
            <Icon name="storefront-outline" size={36} color={colors.primary} />
          ) : (
            <SignupText centred style={styles.hint}>
              Crop preview — 16:9 banner
            </SignupText>
          )}
          {isUploading ? (
            <ActivityIndicator
              accessibilityLabel="Uploading"
              color={colors.primaryOnSurface}
              style={[StyleSheet.absoluteFill, { backgroundColor: colors.backdropOverlay }]}
            />
          ) : null}
        </View>
        <View style={styles.buttons}>
          {button('Choose photo', 'library')}
          {isLogo ? null : button('Take photo', 'camera')}
        </View>
      </View>
    </SignupSection>
  );
}

/**
 * The picture fills the frame absolutely, and overflow hidden is what clips it to the rounded
 * corners. A banner takes its height from its width: at the full 400 it is 225 high. The logo
 * keeps a fixed square, and its row wraps when the buttons don't fit beside it.
 */
const styles = StyleSheet.create({
  beside: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 16 },
  below: { gap: 12, maxWidth: 400 },
  frame: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderWidth: 1,
    borderRadius: KIT_RADIUS.inset,
  },
  hint: { paddingHorizontal: 16 },
  logo: { width: 88, height: 88 },
  banner: { width: '100%', aspectRatio: 16 / 9 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  button: { flexGrow: 1 },
});
