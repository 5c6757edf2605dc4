/*
 * Shows a live camera and hands the photo to the pending web capture, or cancels that capture. The
 * sheet has no closed state of its own: it is visible for as long as it is mounted.
 */
import { useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { LiveCamera, type LiveCameraHandle } from '@/components/base/LiveCamera';
import { Banner, KIT_RADIUS, Sheet } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { cancelWebCameraCapture, completeWebCameraCapture, type WebCameraOptions } from '@/platform/camera/web-camera';

export function WebCameraSheet({ quality }: WebCameraOptions) {
  const camera = useRef<LiveCameraHandle>(null);
  // Only 'ready' enables the button. 'failed' replaces the camera with advice, and cancelling
  // works in all three states.
  const [state, setState] = useState<'starting' | 'ready' | 'failed'>('starting');
  const takePhoto = async () => {
    // With no camera handle or no picture the capture stays pending, so the person can press again
    // or cancel.
    const uri = await camera.current?.take(quality);
    if (uri) completeWebCameraCapture({ uri });
  };
  return (
    <Sheet visible title="Take a photo" onClose={cancelWebCameraCapture}>
      {state === 'failed' ? (
        <Banner tone="warning" title="The camera can’t be used">
          Allow this page to use the camera, or cancel and choose a picture from your files.
        </Banner>
      ) : (
        <View style={styles.picture}>
          <LiveCamera handle={camera} onReady={() => setState('ready')} onFailed={() => setState('failed')} />
        </View>
      )}
      <SheetActions
        title="Take photo"
        disabled={state !== 'ready'}
        onPress={() => void takePhoto()}
        onCancel={cancelWebCameraCapture}
      />
    </Sheet>
  );
}

const styles = StyleSheet.create({ picture: { borderRadius: KIT_RADIUS.card, overflow: 'hidden' } });
