/** `npm run dev`: the local server on its port, and the web application with live reload beside it. */
import { spawn } from 'node:child_process';
import { main } from '../server/main';
import { tool } from './tool';

const address = await main(['--port', process.env.PORT ?? '3001', ...process.argv.slice(2)]);
// Without a server of its own, the page would work on the data of whoever has that port.
if (!address) process.exit();

const metro = spawn(...tool('expo', 'start', '--web'), {
  stdio: 'inherit',
  env: {
    EXPO_PUBLIC_APP_ENV: 'development',
    ...process.env,
    EXPO_NO_TELEMETRY: '1',
    // Or every start rewrites tsconfig.json.
    EXPO_NO_TYPESCRIPT_SETUP: '1',
    EXPO_PUBLIC_API_URL: address,
  },
});
metro.on('exit', (code) => process.exit(code ?? 0));
