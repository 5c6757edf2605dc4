import { Image, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Button, KIT_RADIUS } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout } from '../../parts';
import type { ProductPhoto } from '../use-product-photo';

export function PhotoFrame({ uri }: { uri: string | null }) {
  const colors = useThemeColor();
  if (uri) return <Image source={{ uri }} accessibilityLabel="Product photo" style={styles.frame} />;
  return (
    <View style={[styles.frame, { backgroundColor: colors.surfaceMuted }]}>
      <Icon name="image-outline" size={24} color={colors.neutralSubtle} />
    </View>
  );
}

export function PhotoField({ photo, disabled }: { photo: ProductPhoto; disabled: boolean }) {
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
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { width: 64, height: 64, borderRadius: KIT_RADIUS.control, alignItems: 'center', justifyContent: 'center' },
});
