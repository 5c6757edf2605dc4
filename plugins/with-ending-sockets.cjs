const { readFileSync, writeFileSync } = require('node:fs');
const { dirname, join } = require('node:path');
const { withDangerousMod } = require('expo/config-plugins');

const LIBRARY = 'react-native-tcp-socket';
const CLASS = 'android/src/main/java/com/asterinet/react/tcpsocket/TcpSocketClient.java';

const KEPT_THREAD = /(?<=(?:listen|write)Executor = )Executors\.newSingleThreadExecutor\(\);/g;
const ENDING_THREAD =
  'new java.util.concurrent.ThreadPoolExecutor(1, 1, 5, java.util.concurrent.TimeUnit.SECONDS, ' +
  'new java.util.concurrent.LinkedBlockingQueue<Runnable>()) {{ allowCoreThreadTimeOut(true); }};';

/** The library's class, whose two threads end five seconds after their last task. */
function withEndingThreads(code) {
  const changed = code.replace(KEPT_THREAD, ENDING_THREAD);
  if (changed.split(ENDING_THREAD).length === 3) return changed;
  throw new Error(
    `plugins/with-ending-sockets.cjs doesn't know this version of ${LIBRARY}. See there what it changes in ${CLASS}, and whether that is still needed.`,
  );
}

/**
 * The library keeps two threads of each socket for ever, and the till opens one every 30 seconds to see whether its
 * printer is there: after a day or two Android gives it no more. Shut down, they would fail a write that comes late.
 */
module.exports = (config) =>
  withDangerousMod(config, [
    'android',
    (project) => {
      const file = join(dirname(require.resolve(`${LIBRARY}/package.json`)), CLASS);
      writeFileSync(file, withEndingThreads(readFileSync(file, 'utf8')));
      return project;
    },
  ]);
module.exports.withEndingThreads = withEndingThreads;
