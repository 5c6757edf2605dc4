/** Sales reps on the road: duty days, visits, routes, goals and the settlement of their vans. */
export const FIELD_SALES_SCHEMA = `
CREATE TABLE IF NOT EXISTS agent_duty_sessions (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  merchant_id TEXT,
  agent_user_id TEXT,
  status TEXT,
  checkin_at TEXT,
  checkout_at TEXT,
  checkin_latitude REAL,
  checkin_longitude REAL,
  checkout_latitude REAL,
  checkout_longitude REAL,
  checkout_kind TEXT,
  undo_used INTEGER DEFAULT 0,
  version INTEGER DEFAULT 1,
  deleted_at TEXT,
  created_at TEXT,
  updated_at TEXT,
  synced INTEGER DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_agent_duty_sessions_rep ON agent_duty_sessions(store_id, agent_user_id, status);

CREATE TABLE IF NOT EXISTS agent_visits (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  merchant_id TEXT,
  agent_user_id TEXT,
  customer_id TEXT,
  status TEXT DEFAULT 'active',
  started_at TEXT,
  ended_at TEXT,
  start_latitude REAL,
  start_longitude REAL,
  end_latitude REAL,
  end_longitude REAL,
  checkin_distance_meters REAL,
  notes TEXT,
  unproductive_reason TEXT,
  version INTEGER DEFAULT 1,
  deleted_at TEXT,
  created_at TEXT,
  updated_at TEXT,
  synced INTEGER DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_agent_visits_rep ON agent_visits(store_id, agent_user_id, started_at);
CREATE INDEX IF NOT EXISTS idx_agent_visits_day ON agent_visits(store_id, started_at);
CREATE INDEX IF NOT EXISTS idx_agent_visits_open ON agent_visits(store_id, agent_user_id, started_at) WHERE status = 'active';
CREATE INDEX IF NOT EXISTS idx_agent_visits_customer ON agent_visits(customer_id);

CREATE TABLE IF NOT EXISTS agent_visit_activities (
  id TEXT PRIMARY KEY,
  visit_id TEXT,
  store_id TEXT,
  agent_user_id TEXT,
  activity_type TEXT,
  payload TEXT,
  version INTEGER DEFAULT 1,
  deleted_at TEXT,
  created_at TEXT,
  updated_at TEXT,
  synced INTEGER DEFAULT 0
);
CREATE INDEX IF NOT EXISTS idx_agent_visit_activities_visit ON agent_visit_activities(visit_id, created_at);
CREATE INDEX IF NOT EXISTS idx_agent_visit_activities_type ON agent_visit_activities(store_id, activity_type, created_at);

CREATE TABLE IF NOT EXISTS agent_routes (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  agent_user_id TEXT,
  route_date TEXT,
  weekday INTEGER,
  zone_name TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_agent_routes_rep ON agent_routes(store_id, agent_user_id);

CREATE TABLE IF NOT EXISTS agent_route_stops (
  id TEXT PRIMARY KEY,
  route_id TEXT,
  customer_id TEXT,
  sequence INTEGER,
  planned_time TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_agent_route_stops_route ON agent_route_stops(route_id, sequence);

CREATE TABLE IF NOT EXISTS agent_targets (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  agent_user_id TEXT,
  month_start TEXT,
  sales_cents INTEGER,
  visits INTEGER,
  new_customers INTEGER,
  attendance_pct REAL,
  visits_pct REAL,
  productive_pct REAL,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_agent_targets_month ON agent_targets(store_id, month_start);

CREATE TABLE IF NOT EXISTS outlet_product_sales_targets (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  product_id TEXT,
  metric_type TEXT,
  target_value REAL,
  target_uom_id TEXT,
  target_uom_name TEXT,
  conversion_factor REAL,
  sort_order INTEGER,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_outlet_product_sales_targets_store ON outlet_product_sales_targets(store_id, sort_order);

CREATE TABLE IF NOT EXISTS van_settlements (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  location_id TEXT,
  rep_user_id TEXT,
  settled_by TEXT,
  period_start TEXT,
  period_end TEXT,
  mode TEXT,
  status TEXT,
  cash_expected_cents INTEGER DEFAULT 0,
  cash_counted_cents INTEGER DEFAULT 0,
  cash_variance_cents INTEGER DEFAULT 0,
  non_cash_summary TEXT,
  notes TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  confirmed_at TEXT,
  updated_at TEXT,
  count_cutoff TEXT,
  return_reason TEXT,
  returned_at TEXT,
  superseded_at TEXT,
  superseded_by TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_van_settlements_rep ON van_settlements(store_id, rep_user_id, updated_at);

CREATE TABLE IF NOT EXISTS van_settlement_lines (
  id TEXT PRIMARY KEY,
  settlement_id TEXT,
  store_id TEXT,
  product_id TEXT,
  opening REAL DEFAULT 0,
  loaded REAL DEFAULT 0,
  sold REAL DEFAULT 0,
  returned_out REAL DEFAULT 0,
  late_arrivals REAL DEFAULT 0,
  expected REAL DEFAULT 0,
  counted REAL DEFAULT 0,
  variance REAL DEFAULT 0,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_van_settlement_lines_settlement ON van_settlement_lines(settlement_id);
`;
