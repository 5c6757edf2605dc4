import { filledText } from '@/lib/values/server-row';

/** A store's channel on the platform, under whichever of its names the record has it. */
export function resolvePlatformChannelId(store: object | null | undefined): string | null {
  const record: Partial<Record<string, unknown>> = { ...store };
  return filledText(
    record.platform_channel_id ?? record.platformChannelId ?? record.platform_category_id ?? record.platformCategoryId,
  );
}
