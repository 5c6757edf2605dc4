/*
 * Shows a product photo, or a placeholder when there is none, beside the controls for picking one.
 * It holds no state: the photo object passed in supplies the address, the actions and the props
 * that open and close the library picker. That picker stays rendered in both states, while home
 * only gives it the merchant and store to work with.
 */
import { Image, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { ProductMediaPickerModal } from '@/components/catalog/media-library/ProductMediaPickerModal';
import { Button, KIT_RADIUS } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout } from '../../parts';
import type { ProductHome } from '../save-product';
import type { ProductPhoto } from '../use-product-photo';

/**
 * An empty address is falsy, so it gets the placeholder just as null does.
 */
export function PhotoFrame({ uri }: { uri: string | null }) {
  const colors = useThemeColor();
  if (uri) return <Image source={{ uri }} accessibilityLabel="Product photo" style={styles.frame} />;
  return (
    <View style={[styles.frame, { backgroundColor: colors.surfaceMuted }]}>
      <Icon name="image-outline" size={24} color={colors.neutralSubtle} />
    </View>
  );
}

interface PhotoFieldProps {
  photo: ProductPhoto;
  home: ProductHome;
  disabled: boolean;
}

/**
 * Once photo.isAttached is true the buttons give way to a hint, because the photo hook ignores
 * further attach calls from then on.
 */
export function PhotoField({ photo, home, disabled }: PhotoFieldProps) {
  return (
    <View style={layout.row}>
      <PhotoFrame uri={photo.uri} />
      {photo.isAttached ? (
        <Hint style={layout.fill}>Photo saved. Change it or add more on the product page.</Hint>
      ) : (
        <View style={[layout.wrap, layout.fill]}>
          <Button
            variant="secondary"
            title={photo.uri ? 'Change photo' : 'Add photo'}
            disabled={disabled}
            onPress={photo.showImageOptions}
          />
          {photo.uri ? <Button variant="ghost" title="Remove" disabled={disabled} onPress={photo.remove} /> : null}
        </View>
      )}
      <ProductMediaPickerModal
        {...photo.library}
        title="Choose from Image Gallery"
        merchantId={home.merchantId}
        storeId={home.storeId}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { width: 64, height: 64, borderRadius: KIT_RADIUS.control, alignItems: 'center', justifyContent: 'center' },
});
