const TEAM_LEADS: readonly string[] = ['owner', 'manager', 'supervisor'];

export function isOutletOwnerOrManagerRole(role: unknown): boolean {
  return TEAM_LEADS.includes(String(role).trim().toLowerCase());
}
