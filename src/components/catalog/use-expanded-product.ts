import { useState } from 'react';

/** At most one row is expanded, and a row that leaves the list is collapsed. */
export function useExpandedProduct(visibleIds: readonly string[], enabled = true) {
  const [expandedId, setExpandedId] = useState<string | null>(null);
  if (enabled && expandedId !== null && !visibleIds.includes(expandedId)) setExpandedId(null);
  return {
    expandedId,
    toggle: (id: string) => setExpandedId((open) => (open === id ? null : id)),
    collapse: () => setExpandedId(null),
  };
}
