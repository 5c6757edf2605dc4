import { Image, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Button, KIT_RADIUS } from '@/components/kit';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import type { Photos } from './use-photos';

/** The photos taken so far, and the way to another. */
export function PhotoStrip({ photos }: { photos: Photos }) {
  const colors = useThemeColor();
  return (
    <View style={styles.strip}>
      {photos.urls.map((url, at) => (
        <View key={url}>
          <Image source={{ uri: url }} accessibilityLabel={`Photo ${at + 1}`} style={styles.photo} />
          <Pressable
            role="button"
            accessibilityLabel={`Remove photo ${at + 1}`}
            onPress={() => photos.remove(url)}
            style={[styles.remove, { backgroundColor: colors.surface }]}
          >
            <Icon name="close" size={20} color={colors.neutralStrong} />
          </Pressable>
        </View>
      ))}
      <Button
        title="Add photo"
        variant="outline"
        icon={<Icon name="camera-outline" size={20} color={colors.neutralStrong} />}
        loading={photos.isBusy}
        onPress={photos.ask}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  strip: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  photo: { width: 96, height: 96, borderRadius: KIT_RADIUS.control },
  remove: {
    position: 'absolute',
    top: 0,
    right: 0,
    width: TOUCH_TARGET,
    height: TOUCH_TARGET,
    borderRadius: TOUCH_TARGET / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
