// Shows the pages in a browser without the program: npm run preview, then http://localhost:1420/settings?theme=light
// What else an address can ask for stands in core.ts.
import { createServer } from "vite";

/** Starts a server, with `more` in its settings. */
export async function serve(more = {}) {
  const server = await createServer({
    server: more,
    plugins: [
      {
        name: "stand-in-for-the-core",
        // Before the pages' own script: module scripts run in their order.
        transformIndexHtml: () => [
          { tag: "script", attrs: { type: "module", src: "/tools/preview/core.ts" }, injectTo: "head-prepend" },
        ],
      },
    ],
  });
  return server.listen();
}

if (process.argv[1] === new URL(import.meta.url).pathname) (await serve()).printUrls();
