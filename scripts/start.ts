/** `npm start`: the web application and the local server on one port. Flags go to the server (`-- --fresh`). */
import { main } from '../server/main';
import { buildWeb, WEB_FOLDER } from './build-web';

await buildWeb();
await main(['--web', WEB_FOLDER, ...process.argv.slice(2)]);
