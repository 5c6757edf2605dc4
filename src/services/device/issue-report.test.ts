import { afterEach, expect, it, vi } from 'vitest';
import { ApiError } from '@/lib/api/api-error';
import { useAuthStore } from '@/stores/auth-store';
import { INITIAL_SESSION } from '@/stores/session-state';
import { buildIssueShareMessage } from './issue-report';

afterEach(() => useAuthStore.setState(INITIAL_SESSION));

it('tells support what happened, where and to whom', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  useAuthStore.setState({
    user: { id: 'u1', username: 'kofi', phone: '', role: 'cashier' },
    selectedStore: { id: 's1', name: 'Makola', is_active: true },
  });
  const error = new ApiError('Server error', 503);
  const text = await buildIssueShareMessage({ message: 'It broke', error, action: 'Assign to me' });
  expect(text).toMatch(
    /^Vesk POS — Issue Report\nTime: \S+Z\n\nWhat happened:\nIt broke\nDetail: Server error \(HTTP 503\)\n\nContext:\n {2}Action: Assign to me\n\nEnvironment\n/,
  );
  expect(text).toMatch(
    /\n\nAccount:\n {2}Store: Makola\n {2}Store ID: s1\n {2}User ID: u1\n\nShare this with the Vesk POS support team\.$/,
  );
});

it('leaves out what nobody knows', async () => {
  const text = await buildIssueShareMessage({ message: 'It broke', error: new Error('It broke') });
  expect(text).toMatch(/What happened:\nIt broke\n\nEnvironment\n/);
  expect(text).toContain('Store: N/A');
});
