/** An institution is made of departments or, as a bank is, of branches. */
export function getDepartmentLabel(unit: { is_branch?: unknown } | null | undefined, lowercase = false): string {
  const label = unit?.is_branch === true || unit?.is_branch === 1 ? 'Branch' : 'Department';
  return lowercase ? label.toLowerCase() : label;
}

function daysOf(value: unknown): number[] {
  try {
    const list: unknown = typeof value === 'string' ? JSON.parse(value) : value;
    const numbers = Array.isArray(list) ? list.map(Number) : [];
    return numbers.filter((day) => Number.isInteger(day) && day >= 1 && day <= 31).sort((a, b) => a - b);
  } catch {
    return [];
  }
}

export const sanitizeAssignedDates = (value: unknown): number[] => [...new Set(daysOf(value))];

const ordinal = (day: number) => `${day}${(day > 10 && day < 14 ? null : ['th', 'st', 'nd', 'rd'][day % 10]) ?? 'th'}`;

/** "1st and 15th of every month". */
export function formatAssignedDates(value: unknown): string | null {
  const days = daysOf(value).map(ordinal);
  if (days.length === 0) return null;
  return `${days.length < 3 ? days.join(' and ') : `${days.slice(0, -1).join(', ')}, and ${days.at(-1)}`} of every month`;
}
