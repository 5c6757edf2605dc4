import { ActivityIndicator, Image, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Button, KIT_RADIUS } from '@/components/kit';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import type { Photos } from './use-photos';

/** The photos taken so far, and the way to another. */
export function PhotoStrip({ photos }: { photos: Photos }) {
  const colors = useThemeColor();
  return (
    <View style={styles.strip}>
      {photos.list.map(({ uri, state }, at) => (
        <View key={uri} style={styles.item}>
          <View>
            <Image
              source={{ uri }}
              accessibilityLabel={`Photo ${at + 1}`}
              style={[styles.photo, state !== 'sent' && styles.unsent]}
            />
            {state === 'sending' ? (
              <ActivityIndicator
                color={colors.primary}
                accessibilityLabel={`Sending photo ${at + 1}`}
                style={StyleSheet.absoluteFill}
              />
            ) : null}
            <Pressable
              role="button"
              accessibilityLabel={`Remove photo ${at + 1}`}
              onPress={() => photos.remove(uri)}
              style={[styles.remove, { backgroundColor: colors.surface }]}
            >
              <Icon name="close" size={20} color={colors.neutralStrong} />
            </Pressable>
          </View>
          {state === 'failed' ? (
            <Button size="sm" variant="secondary" title="Try again" onPress={() => photos.sendAgain(uri)} />
          ) : null}
        </View>
      ))}
      <Button
        title="Add photo"
        variant="outline"
        icon={<Icon name="camera-outline" size={20} color={colors.neutralStrong} />}
        loading={photos.isPicking}
        onPress={photos.ask}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  strip: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', gap: 12 },
  item: { gap: 6 },
  photo: { width: 96, height: 96, borderRadius: KIT_RADIUS.control },
  unsent: { opacity: OPACITY.disabled },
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
