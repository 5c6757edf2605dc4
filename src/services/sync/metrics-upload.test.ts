import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { setApiBaseUrlForTests } from '@/constants/api';
import { secureStorage } from '@/lib/access/secure-storage';
import { loggingService } from '@/lib/diagnostics/logger';
import { useAuthStore } from '@/stores/auth-store';
import { logSyncMetrics } from './metrics-upload';

const received: unknown[] = [];
let status = 200;
const server = createServer(async (request, response) => {
  const body = JSON.parse((await request.toArray()).join(''));
  received.push([request.method, request.url, request.headers.authorization, body]);
  response.writeHead(status).end();
});

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  setApiBaseUrlForTests(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
});
afterAll(() => server.close());
beforeEach(() => {
  received.length = 0;
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});

it('sends nothing for nobody', async () => {
  await logSyncMetrics({ pushed: 1 });
  expect(received).toEqual([]);
});

it('sends the record once, and ends a session that the server refuses', async () => {
  await secureStorage.setAuthToken('t1');
  await logSyncMetrics({ pushed: 1 });
  expect(received).toEqual([
    ['POST', '/logs/mobile-sync', 'Bearer t1', { event: 'mobile_sync_cycle', payload: { pushed: 1 } }],
  ]);

  status = 401;
  const invalidateSession = vi.fn();
  useAuthStore.setState({ invalidateSession });
  await logSyncMetrics({ pushed: 2 });
  expect(received).toHaveLength(2);
  expect(invalidateSession).toHaveBeenCalledTimes(1);
  await vi.waitFor(async () => {
    expect(await loggingService.getLogs()).toContain('[ERROR] [SyncMetrics] HTTP error! status: 401');
  });
});
