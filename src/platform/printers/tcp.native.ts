import NetInfo from '@react-native-community/netinfo';
import TcpSockets from 'react-native-tcp-socket';
import type { LocalNetwork } from './tcp';

export type { LocalNetwork, TcpSocket } from './tcp';

export const localNetwork: LocalNetwork | null = {
  connect(host, port, timeoutMs) {
    const socket = new TcpSockets.Socket();
    const opened = new Promise<void>((resolve, reject) => {
      socket.on('error', reject);
      // The module opens two at a time. By itself it would hold the others back until Android gives an absent one up.
      socket.connect({ host, port, connectTimeout: timeoutMs }, resolve);
    });
    return {
      opened,
      socket: {
        write: (bytes) =>
          new Promise((resolve, reject) => {
            socket.write(bytes, undefined, (error) => (error ? reject(error) : resolve()));
          }),
        close: () => void socket.destroy(),
        onClose: (listener) => void socket.on('close', listener),
      },
    };
  },
  async wifiAddress() {
    const state = await NetInfo.fetch();
    return state.type === 'wifi' ? state.details.ipAddress : null;
  },
};
