/*
 * Checks a role against a short list, ignoring case and outer spaces.
 */
import type { GateRole } from '@/lib/permissions/roles';

const TEAM_LEADS: readonly string[] = ['owner', 'manager', 'supervisor'];

export function isOutletOwnerOrManagerRole(role: GateRole): boolean {
  return TEAM_LEADS.includes(String(role).trim().toLowerCase());
}
