/*
 * Shows the back camera's picture and lets the parent take photos through `handle`. Permission is
 * asked for on mounting, and the camera view is drawn only once it is granted. A refusal and a
 * camera that can't start both end in `onFailed`.
 */
import { CameraView, useCameraPermissions } from 'expo-camera';
import { useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import type { LiveCameraProps } from './LiveCamera';

export type { LiveCameraHandle, LiveCameraProps } from './LiveCamera';

/** What the camera sees, to take one photo after the other. */
export function LiveCamera({ handle, onReady, onFailed }: LiveCameraProps) {
  const camera = useRef<CameraView>(null);
  const [permission] = useCameraPermissions({ request: true });
  // Permission is null at first and undetermined until the person answers; neither may count as a
  // failure.
  const isRefused = permission?.status === 'denied';
  const fail = useEffectEvent(onFailed);
  useEffect(() => {
    if (isRefused) fail();
  }, [isRefused]);
  useImperativeHandle(handle, () => ({
    async take(quality) {
      // The ref is empty until the camera view is drawn, so a call before that throws.
      const photo = await camera.current?.takePictureAsync({ quality });
      if (!photo) throw new Error('The camera isn’t ready yet.');
      return photo.uri;
    },
  }));
  return (
    <View style={styles.picture}>
      {permission?.granted ? (
        <CameraView
          ref={camera}
          facing="back"
          onCameraReady={onReady}
          onMountError={onFailed}
          style={StyleSheet.absoluteFill}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ picture: { width: '100%', aspectRatio: 4 / 3 } });
