/**
 * Encodes the id, so "a/b" becomes a%2Fb and stays one segment; `rest` is appended as given.
 */
export const devicesPath = (storeId: string, rest = '') => `/stores/${encodeURIComponent(storeId)}/devices${rest}`;

export const devicePath = (storeId: string, deviceId: string, rest = '') =>
  devicesPath(storeId, `/${encodeURIComponent(deviceId)}${rest}`);
