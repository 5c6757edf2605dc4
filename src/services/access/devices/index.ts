import {
  ensureDeviceFingerprint,
  getDeviceIdentity,
  requireLabeledDeviceId,
  saveDeviceLabel,
} from '@/lib/access/device-utils';
import * as cache from './cache';
import * as registry from './registry';

/** The devices of an outlet. The server decides; the device keeps the last list that it was given. */
export const deviceService = {
  registerCurrentDevice: registry.registerCurrentDevice,
  savePushToken: registry.savePushToken,
  listDevices: registry.listDevices,
  updateStatus: registry.updateStatus,
  setUploadsPaused: registry.setUploadsPaused,
  renameDevice: registry.renameDevice,
  removeDevice: registry.removeDevice,
  updateAllowedStores: registry.updateAllowedStores,
  getDevicePolicy: registry.getDevicePolicy,
  updateDevicePolicy: registry.updateDevicePolicy,
  cleanupAutoDevices: registry.cleanupAutoDevices,
  generateReclaimCode: registry.generateReclaimCode,
  generateAuthCode: registry.generateAuthCode,

  listCachedDevices: cache.listCachedDevices,
  saveLocalSnapshot: cache.saveLocalSnapshot,
  updateCachedDeviceStatus: cache.updateCachedDeviceStatus,
  removeCachedDevice: cache.removeCachedDevice,

  getLocalIdentity: getDeviceIdentity,
  setLocalLabel: saveDeviceLabel,
  ensureFingerprint: ensureDeviceFingerprint,
  requireCurrentDeviceId: requireLabeledDeviceId,
};
