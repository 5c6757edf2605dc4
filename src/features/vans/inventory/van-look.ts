import type { BadgeTone } from '@/components/kit';

export const STATUS_TONE: Record<'in_use' | 'unassigned', BadgeTone> = { in_use: 'success', unassigned: 'neutral' };
