// Shows the pages in a browser without the program: npm run preview, then http://localhost:1420/settings?theme=light
// What else an address can ask for stands in core.js, scans.js and protection.js.
import { readFileSync } from "node:fs";
import { createServer } from "vite";

const core = ["scans.js", "protection.js", "core.js"].map((name) => new URL(name, import.meta.url));

export async function serve() {
  const server = await createServer({
    plugins: [
      {
        name: "stand-in-for-the-core",
        transformIndexHtml: () => [
          { tag: "script", attrs: { src: "/preview-core.js" }, injectTo: "head-prepend" },
        ],
        configureServer({ middlewares }) {
          middlewares.use("/preview-core.js", (_request, response) => {
            response
              .setHeader("Content-Type", "text/javascript")
              .end(core.map((file) => readFileSync(file, "utf8")).join("\n"));
          });
        },
      },
    ],
  });
  return server.listen();
}

if (process.argv[1] === new URL(import.meta.url).pathname) (await serve()).printUrls();
