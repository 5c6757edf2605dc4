/** Phone numbers are typed in many forms; their last nine digits tell people apart. */
export function phoneKey(phone: unknown): string {
  return typeof phone === 'string' ? phone.replace(/\D/g, '').slice(-9) : '';
}

export const samePhone = (a: unknown, b: unknown) => phoneKey(a).length === 9 && phoneKey(a) === phoneKey(b);
