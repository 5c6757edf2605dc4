/*
 * Lists an outlet's institutions, and the departments of one of them, by name and without deleted
 * rows, to members who hold a right that has to do with customers or sales.
 */
import { atNamedOutlet, ownRow } from '../auth/access';
import type { Row } from '../data/rows';
import type { Router } from '../http/router';
import type { Services } from '../services';

/** Whoever may add a customer may say where that customer works. */
const MAY_LIST = ['customers:read', 'customers:create', 'sales:create'];

/**
 * The filter makes a new array, so sorting leaves the given rows in their order.
 */
const liveByName = (rows: readonly Row[]) =>
  rows.filter((row) => !row.deleted_at).sort((a, b) => String(a.name).localeCompare(String(b.name)));

export function institutionCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.get('/institutions/me', (call) => {
    const { store: outlet } = atNamedOutlet(services, call, MAY_LIST);
    // Missing, 0 or unreadable gives 100, and a negative number gives 1. There is no upper bound.
    const limit = Math.max(1, Number(call.query.get('limit')) || 100);
    return { data: liveByName(store.ofOutlet('institutions', outlet.id)).slice(0, limit) };
  });

  routes.get('/institutions/:id/departments', (call) => {
    const { store: outlet } = atNamedOutlet(services, call, MAY_LIST);
    // Looks the institution up within the outlet before its departments are read.
    const { id } = ownRow(store, outlet, 'institutions', call.params.id, 'institution');
    return { data: liveByName(store.ofOutlet('departments', outlet.id).filter((row) => row.institution_id === id)) };
  });
}
