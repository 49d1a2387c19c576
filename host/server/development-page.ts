import { readFile } from "node:fs/promises";
import { createServer } from "node:http";
import { join } from "node:path";
import { withHostSocket, type PageSource } from "./page-source.ts";

const documents = new Map([["/", "index.html"], ["/kit.html", "kit.html"]]);

/** Serves the page from its sources, which Vite translates on the fly and reloads when they change. */
export async function developmentPage(): Promise<PageSource> {
  const { createServer: createVite } = await import("vite");
  // Never listens: it only hands on the sockets that have passed the studio's own checks.
  const reloadServer = createServer();
  const vite = await createVite({ appType: "custom", server: { middlewareMode: true, ws: { server: reloadServer } } });

  return {
    // Vite puts scripts of its own into the document.
    scriptPolicy: "'self' 'unsafe-inline' 'wasm-unsafe-eval'",
    async serve(path, request, response) {
      const document = documents.get(path);
      if (!document) {
        vite.middlewares(request, response, () => void response.writeHead(404).end("Not found"));
        return;
      }
      const source = await readFile(join(vite.config.root, document), "utf8");
      const html = await vite.transformIndexHtml(path, source);
      response.setHeader("content-type", "text/html; charset=utf-8");
      response.end(withHostSocket(html));
    },
    upgrade: (request, socket, head) => void reloadServer.emit("upgrade", request, socket, head),
    close: () => vite.close(),
  };
}
