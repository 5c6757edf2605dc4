/*
 * Wraps the report layout for settings pages, adding a form's width, a gap between blocks, an
 * optional sync icon and a way back. Since the caller's props are spread last, an `onBack` or
 * `columnWidth` passed in replaces the one set here; `bodyStyle` is taken out first and merged
 * after the gap instead.
 */
import { runsOrganisation, usePermission } from '@/components/access/use-permission';
import { FORM_SCREEN_SETTINGS_MAX_WIDTH } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { ReportScreenLayout, type ReportScreenLayoutProps } from '@/components/report/ReportScreenLayout';
import { SyncStatusIcon } from '@/components/status/SyncStatusIcon';

const SETTINGS_TAB = '/(tabs)/settings';
const OWNERS_SETTINGS = '/merchant/device-support';

/** A page behind Settings. Opened by its address, it goes back to the settings that fit the person. */
export function SettingsPage({ showsSync, bodyStyle, ...page }: ReportScreenLayoutProps & { showsSync?: boolean }) {
  const isOwner = runsOrganisation(usePermission());
  const screenExists = useScreenExists();
  // Owners go to their own settings only where that screen exists; otherwise they land on the
  // settings tab like everybody else.
  const goBack = useSafeBackHandler(isOwner && screenExists(OWNERS_SETTINGS) ? OWNERS_SETTINGS : SETTINGS_TAB);
  return (
    <ReportScreenLayout
      onBack={goBack}
      columnWidth={FORM_SCREEN_SETTINGS_MAX_WIDTH}
      headerActionsEnd={showsSync ? <SyncStatusIcon /> : null}
      bodyStyle={[{ gap: 12 }, bodyStyle]}
      {...page}
    />
  );
}
