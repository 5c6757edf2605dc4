// The records of a sales rep's day: the day itself, its visits, and what was done on them.

export interface AgentVisit {
  id: string;
  store_id: string;
  merchant_id: string | null;
  agent_user_id: string;
  customer_id: string;
  /** "cancelled" comes only from the server. */
  status: 'active' | 'ended' | 'cancelled';
  started_at: string;
  ended_at: string | null;
  start_latitude: number | null;
  start_longitude: number | null;
  end_latitude: number | null;
  end_longitude: number | null;
  notes: string | null;
  unproductive_reason: string | null;
  /** Null when the customer had no pin. */
  checkin_distance_meters: number | null;
  version: number;
  created_at?: string | null;
  updated_at?: string | null;
  customer_name?: string | null;
  agent_name?: string | null;
  /** Only in lists. */
  sale_count?: number;
  sale_total_cents?: number;
}

export interface VisitMetrics {
  /** Of the window that was asked for, whatever its length. */
  visitsToday: number;
  productiveCount: number;
  /** In percent, with one decimal. */
  strikeRate: number;
  moneyCents: number;
  /** Only for a rep's own day. */
  collectedCents: number | null;
  bookedCents: number;
  avgDurationMinutes: number | null;
  activeCount: number;
}

export interface DutySession {
  id: string;
  store_id: string;
  merchant_id: string | null;
  agent_user_id: string;
  status: 'open' | 'checked_out';
  checkin_at: string;
  checkout_at: string | null;
  checkin_latitude: number | null;
  checkin_longitude: number | null;
  checkout_latitude: number | null;
  checkout_longitude: number | null;
  /** "inferred" is a forgotten day that midnight ended. */
  checkout_kind: 'self' | 'inferred' | 'manager_force' | null;
  undo_used: boolean;
  version: number;
  agent_name: string | null;
}
