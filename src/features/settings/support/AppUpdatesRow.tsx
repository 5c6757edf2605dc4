import { useEffect, useRef, useState } from 'react';
import { useIsInFront } from '@/components/data/in-front';
import { LinkItem } from '@/components/kit/Links';
import { APP_VERSION } from '@/constants/version';
import { isNative } from '@/platform/app/runtime';
import { updateService } from '@/services/device/app-updates/update-service';
import { handleCheckForUpdates, handleDownloadUpdate } from './update-actions';

/** A browser has no bundles over the air, which doesn't make it a development build. */
const statusText = () => (isNative() ? updateService.getUpdateStatusMessage() : `Version ${APP_VERSION}`);

export function AppUpdatesRow() {
  const [isChecking, setIsChecking] = useState(false);
  const [isDownloading, setIsDownloading] = useState(false);
  const isInFront = useIsInFront();
  const isAwaited = useRef(isInFront);
  useEffect(() => {
    isAwaited.current = isInFront;
    return () => {
      isAwaited.current = false;
    };
  }, [isInFront]);
  const download = () => {
    setIsDownloading(true);
    void handleDownloadUpdate().finally(() => setIsDownloading(false));
  };
  const check = () => {
    setIsChecking(true);
    void handleCheckForUpdates(download, () => isAwaited.current).finally(() => setIsChecking(false));
  };
  return (
    <LinkItem
      icon="download-outline"
      title="App updates"
      subtitle={isChecking ? 'Checking...' : statusText()}
      busy={isChecking || isDownloading}
      onPress={check}
    />
  );
}
