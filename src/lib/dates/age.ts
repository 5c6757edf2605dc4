/** "Just now", "5m ago", "3h ago", "6d ago"; null from a week on, when the date says more. */
export function recentAgeText(ageMs: number, minuteUnit = 'm'): string | null {
  const minutes = Math.floor(ageMs / 60_000);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (minutes < 1) return 'Just now';
  if (hours < 1) return `${minutes}${minuteUnit} ago`;
  if (days < 1) return `${hours}h ago`;
  return days < 7 ? `${days}d ago` : null;
}

/** How long ago a message or a notification came. */
export const receivedAgeText = (time: string, nowMs = Date.now()): string =>
  recentAgeText(nowMs - Date.parse(time)) ?? new Date(time).toLocaleDateString();
