import { runsOrganisation, usePermission } from '@/components/access/use-permission';
import { FORM_SCREEN_SETTINGS_MAX_WIDTH } from '@/components/kit';
import { FormScreenLayout, type FormScreenLayoutProps } from '@/components/kit/FormScreenLayout';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { SyncStatusIcon } from '@/components/status/SyncStatusIcon';

const SETTINGS_TAB = '/(tabs)/settings';
const OWNERS_SETTINGS = '/merchant/device-support';

/** A page behind Settings. Opened by its address, it goes back to the settings that fit the person. */
export function SettingsPage({ showsSync, ...page }: FormScreenLayoutProps & { showsSync?: boolean }) {
  const isOwner = runsOrganisation(usePermission());
  const screenExists = useScreenExists();
  const goBack = useSafeBackHandler(isOwner && screenExists(OWNERS_SETTINGS) ? OWNERS_SETTINGS : SETTINGS_TAB);
  return (
    <FormScreenLayout
      onBack={goBack}
      maxWidth={FORM_SCREEN_SETTINGS_MAX_WIDTH}
      headerRight={showsSync ? <SyncStatusIcon /> : null}
      contentStyle={{ gap: 12 }}
      {...page}
    />
  );
}
