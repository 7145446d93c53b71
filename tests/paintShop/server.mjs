// A web server for the built app. The shop answers all requests below /api/.
import { createServer } from 'node:http';
import { text as readText } from 'node:stream/consumers';

const types = { js: 'text/javascript', css: 'text/css', svg: 'image/svg+xml', json: 'application/json' };

/**
 * `answer({ method, path, origin, fields, headers })` returns the HTTP status and the body: an object for JSON, or a
 * string for a web page.
 */
export async function serve({ app, answer, port = 0 }) {
  const server = createServer(async (request, response) => {
    const { pathname: path, searchParams, origin } = new URL(request.url, `http://${request.headers.host}`);
    if (path.startsWith('/api/')) {
      const fields = Object.fromEntries([...searchParams, ...new URLSearchParams(await readText(request))]);
      const [status, body] = answer({ method: request.method, path, origin, fields, headers: request.headers });
      const isPage = typeof body === 'string';
      const headers = { 'content-type': isPage ? 'text/html' : 'application/json', 'cache-control': 'no-store' };
      return response.writeHead(status, headers).end(isPage ? body : JSON.stringify(body));
    }
    // Paths with a file extension are the app's files. All others get the app's HTML page.
    const [, extension] = /\.(\w+)$/.exec(path) ?? [];
    const file = await app(extension ? path : '/index.html');
    const type = extension ? (types[extension] ?? '') : 'text/html';
    response.writeHead(file ? 200 : 404, { 'content-type': type, 'cache-control': 'no-cache' }).end(file);
  });
  await new Promise((resolve) => server.listen(port, resolve));
  const stop = () => {
    server.closeAllConnections();
    server.close();
  };
  return { url: `http://localhost:${server.address().port}`, stop };
}
