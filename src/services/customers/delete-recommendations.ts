/*
 * Sends requests to delete a customer, lists them, and approves or dismisses them. Everything goes
 * directly to the server and nothing is stored on the device, so each call needs a connection.
 */
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';

// A sales rep may not delete a customer, only ask a manager to.

const pathOf = (storeId: string) => `/stores/${encodeURIComponent(storeId)}/customer-delete-recommendations`;

/**
 * Takes the record out of its data envelope, or hands back the answer unchanged if there is none.
 */
const oneOf = (answer: unknown): unknown => (isRecord(answer) && isRecord(answer.data) ? answer.data : answer);

export const recommendCustomerDelete = async (asked: { storeId: string; customerId: string; reason: string }) =>
  oneOf(await apiClient.post(pathOf(asked.storeId), { customer_id: asked.customerId, reason: asked.reason }));

export async function listCustomerDeleteRecommendations(asked: {
  storeId: string;
  status?: string;
}): Promise<ServerRow[]> {
  // Pending is what the server lists unasked, so it is left out of the address.
  const query = asked.status && asked.status !== 'pending' ? `?status=${encodeURIComponent(asked.status)}` : '';
  const answer = await apiClient.get(pathOf(asked.storeId) + query);
  const rows = isRecord(answer) ? answer.data : answer;
  return Array.isArray(rows) ? rows.filter(isRecord) : [];
}

/**
 * The decision becomes the last part of the path, as in '.../approve', with an empty body.
 */
const decide = (decision: string) => async (asked: { storeId: string; recommendationId: string }) =>
  oneOf(await apiClient.post(`${pathOf(asked.storeId)}/${encodeURIComponent(asked.recommendationId)}/${decision}`, {}));

export const approveCustomerDeleteRecommendation = decide('approve');
export const dismissCustomerDeleteRecommendation = decide('dismiss');
