import { createReadStream } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import type { ServerResponse } from "node:http";
import { extname, join, sep } from "node:path";
import { pipeline } from "node:stream/promises";
import { withHostSocket, type PageSource } from "./page-source.ts";

const contentTypes: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".webmanifest": "application/manifest+json",
  ".txt": "text/plain; charset=utf-8",
  ".wasm": "application/wasm",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".webp": "image/webp",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
  ".woff": "font/woff",
  ".ttf": "font/ttf",
  ".mp3": "audio/mpeg",
  ".wav": "audio/wav",
};

/** Serves the files that the build put into one folder. */
export function builtPage(folder: string): PageSource {
  return {
    scriptPolicy: "'self' 'wasm-unsafe-eval'",
    async serve(path, _request, response) {
      const file = await findFile(folder, path === "/" ? "/index.html" : path);
      if (!file) return void response.writeHead(404).end("Not found");
      const type = extname(file.path);
      response.setHeader("content-type", contentTypes[type] ?? "application/octet-stream");
      // The build names these files by their content.
      const isLasting = path.startsWith("/assets/");
      response.setHeader("cache-control", isLasting ? "max-age=31536000, immutable" : "no-cache");
      if (type === ".html") response.end(withHostSocket(await readFile(file.path, "utf8")));
      else await sendFile(file, response);
    },
    upgrade: (_request, socket) => void socket.destroy(),
    close: async () => {},
  };
}

interface FoundFile {
  path: string;
  size: number;
}

async function findFile(folder: string, path: string): Promise<FoundFile | null> {
  try {
    const filePath = join(folder, decodeURIComponent(path));
    if (!filePath.startsWith(folder + sep)) return null;
    const stats = await stat(filePath);
    return stats.isFile() ? { path: filePath, size: stats.size } : null;
  } catch {
    return null;
  }
}

async function sendFile(file: FoundFile, response: ServerResponse): Promise<void> {
  response.setHeader("content-length", file.size);
  await pipeline(createReadStream(file.path), response);
}
