import { useEffect, useEffectEvent, useState } from 'react';
import type { Badge } from '@/services/device/badges';

/** With a null subject nothing is counted. An answer for an earlier subject is never shown. */
export function useBadge<Subject, Count>(badge: Badge<Subject, Count>, subject: Subject | null): Count | undefined {
  const key = subject === null ? null : JSON.stringify(subject);
  const [held, setHeld] = useState<{ key: string; count: Count | undefined } | null>(null);
  const follow = useEffectEvent((followed: string) => {
    if (subject === null) return;
    const show = () => setHeld({ key: followed, count: badge.read(subject) });
    const stop = badge.follow(subject, show);
    show();
    return stop;
  });
  useEffect(() => (key === null ? undefined : follow(key)), [key]);
  return held?.key === key ? held.count : undefined;
}
