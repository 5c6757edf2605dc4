/** Empty for what is no time. */
export function clockTime(at: Date | string, hour: '2-digit' | 'numeric' = '2-digit'): string {
  const time = new Date(at);
  return Number.isNaN(time.getTime()) ? '' : time.toLocaleTimeString(undefined, { hour, minute: '2-digit' });
}
