/*
 * Answers requests for built files, for the host's own page and for devices alike. A path is first
 * resolved to a file inside the folder; then the file is read, given the host's socket if it is
 * HTML for the page itself, and compressed if its type and the browser allow. Compressed results
 * are shared between requests, while the rest is read from disk each time.
 */
import { readFile, stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname, join, sep } from "node:path";
import { pairPagePath } from "#common/fleet/door-protocol.ts";
import { chooseCoding, compress, type Coding } from "./compression.ts";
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

export function contentTypeOf(path: string): string {
  return contentTypes[extname(path).toLowerCase()] ?? "application/octet-stream";
}

/** Pictures, sound and fonts that are compressed in themselves. */
const compactTypes = /^(?:image\/(?!svg)|audio\/|font\/woff)/;

/** Serves the files that the build put into one folder. */
export function builtPage(folder: string): PageSource {
  const compressedFiles = new CompressedFiles();

  return {
    scriptPolicy: "'self' 'wasm-unsafe-eval'",
    serve: (...asked) => send(false, ...asked),
    // A device that asks for the pairing address gets index.html, and its HTML comes without the
    // host's socket.
    serveToDevice: (path, ...asked) => send(true, path === pairPagePath ? "/" : path, ...asked),
    upgrade: (_request, socket) => void socket.destroy(),
    close: async () => {},
  };

  async function send(isForDevice: boolean, path: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const file = await findFile(folder, path === "/" ? "/index.html" : path);
    if (!file) return void response.writeHead(404).end("Not found");
    const type = contentTypeOf(file.path);
    const isCompact = compactTypes.test(type);
    const coding = isCompact ? null : chooseCoding(request.headers["accept-encoding"]);
    const content = coding ? await compressedFiles.read(file, coding, isForDevice) : await readContent(file.path, isForDevice);
    response.setHeader("content-type", type).setHeader("content-length", content.length);
    // Said even when the answer goes out uncompressed, or a cache could hand a brotli copy to a
    // browser that can't read it.
    if (!isCompact) response.setHeader("vary", "accept-encoding");
    if (coding) response.setHeader("content-encoding", coding);
    // The build names these files by their content.
    const isLasting = path.startsWith("/assets/");
    response.setHeader("cache-control", isLasting ? "max-age=31536000, immutable" : "no-cache").end(content);
  }
}

interface FoundFile {
  path: string;
  changedAt: number;
}

/** Keeps what it has compressed until a new build replaces the file. */
class CompressedFiles {
  readonly #kept = new Map<string, { changedAt: number; content: Buffer }>();

  async read({ path, changedAt }: FoundFile, coding: Coding, isForDevice: boolean): Promise<Buffer> {
    // The same index.html has up to four compressed forms: br or gzip, with or without the host's
    // socket. The time isn't part of the key, so a newer file takes the place of the older one.
    const key = `${coding} ${isForDevice} ${path}`;
    const kept = this.#kept.get(key);
    if (kept?.changedAt === changedAt) return kept.content;
    const content = await compress(await readContent(path, isForDevice), coding);
    this.#kept.set(key, { changedAt, content });
    return content;
  }
}

async function readContent(path: string, isForDevice: boolean): Promise<Buffer> {
  const content = await readFile(path);
  return extname(path) === ".html" && !isForDevice ? Buffer.from(withHostSocket(String(content))) : content;
}

async function findFile(folder: string, path: string): Promise<FoundFile | null> {
  try {
    // Decoded before the check, for "%2e%2e%2f" would otherwise pass as a plain name. A malformed
    // escape throws and ends as null.
    const filePath = join(folder, decodeURIComponent(path));
    // The separator matters: with a folder "/app/dist", "/app/dist-old/a.js" also starts with its
    // name. The folder itself must come without one at its end.
    if (!filePath.startsWith(folder + sep)) return null;
    const stats = await stat(filePath);
    return stats.isFile() ? { path: filePath, changedAt: stats.mtimeMs } : null;
  } catch {
    return null;
  }
}
