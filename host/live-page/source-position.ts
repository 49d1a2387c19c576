import { SourceMap, type SourceMapPayload } from "node:module";
import { posix, relative, sep } from "node:path";
import { fileURLToPath } from "node:url";
import type { LivePageOperations } from "#common/operations/live-page-operations.ts";
import { hostOf } from "#common/net/address.ts";
import { isLoopbackHost } from "#common/net/private-address.ts";
import { listRepoFiles } from "../coder/repo-files.ts";
import { realPathOf } from "../projects/path-in-folder.ts";

type Request = Parameters<LivePageOperations["livePageFindSource"]>[0];
type Frame = Request["frames"][number];

interface SourcePosition {
  filePath: string;
  line: number;
  /** Which of the frames led there. */
  frame: number;
}

const longestAnswerMs = 5000;
/** Components that ran on the server stand so in a page's stacks. */
const onServer = /^(?:about|rsc):\/\/React\/[^/]+\//;

/**
 * The first of a stack's places that lies in the project's own code, and not in a package. `folder` is a real path.
 * Throws for a page that this machine doesn't serve: nothing else is asked for its maps.
 */
export async function findSourcePosition(folder: string, { pageUrl, frames }: Pick<Request, "pageUrl" | "frames">): Promise<SourcePosition | null> {
  const page = URL.parse(pageUrl);
  if (!page?.protocol.startsWith("http") || !isLoopbackHost(hostOf(page))) throw new Error("Only pages that this computer serves can be followed to their source.");
  const maps = new Map<string, Promise<SourceMap | null>>();
  let files: string[] | undefined;
  for (const [index, frame] of frames.entries()) {
    const url = scriptOf(frame);
    if (isPackage(url)) continue;
    if (!maps.has(url)) maps.set(url, readMap(url, page.origin).catch(() => null));
    const entry = (await maps.get(url))?.findEntry(frame.line - 1, frame.column - 1);
    if (!entry || !("originalSource" in entry) || !entry.originalSource || isPackage(entry.originalSource)) continue;
    files ??= await listRepoFiles(folder);
    const filePath = fileOf(entry.originalSource, url, { folder, files });
    if (filePath) return { filePath, line: entry.originalLine + 1, frame: index };
  }
  return null;
}

function scriptOf({ url }: Frame): string {
  return onServer.test(url) ? url.replace(onServer, "").replace(/\?\d+$/, "") : url;
}

function isPackage(path: string): boolean {
  return /[/\\]node_modules[/\\]/.test(path);
}

async function readMap(script: string, origin: string): Promise<SourceMap | null> {
  const url = URL.parse(script);
  if (!url?.protocol.startsWith("http")) return toMap(await read(new URL(`/__nextjs_source-map?filename=${encodeURIComponent(script)}`, origin)));
  if (url.origin !== origin) return null;
  const named = (await read(url)).match(/^\/\/[#@] sourceMappingURL=\S+/gm)?.at(-1)?.replace(/^.*?=/, "");
  const map = URL.parse(named ?? `${url.pathname}.map`, url.href);
  if (map?.protocol === "data:") return toMap(await (await fetch(map)).text());
  return map?.origin === origin ? toMap(await read(map)) : null;
}

async function read(url: URL): Promise<string> {
  const response = await fetch(url, { redirect: "error", signal: AbortSignal.timeout(longestAnswerMs) });
  if (!response.ok) throw new Error(`${url.href} answers ${response.status}.`);
  return response.text();
}

function toMap(text: string): SourceMap {
  return new SourceMap(JSON.parse(text) as SourceMapPayload);
}

/** By the name that the project has for it. */
function fileOf(source: string, script: string, { folder, files }: { folder: string; files: readonly string[] }): string | undefined {
  const served = /^[\w-]{2,}:/.test(source) ? source : (URL.parse(source, script)?.pathname ?? source);
  if (/^(?:file:\/\/|\/@fs\/)/.test(served)) {
    const onDisk = realPathOf(fileURLToPath(served.replace(/^\/@fs\//, "file:///")));
    return onDisk?.startsWith(folder + sep) ? relative(folder, onDisk).replaceAll("\\", "/") : undefined;
  }
  // Servers and bundlers put names of their own before it, or leave out the folder that they serve.
  const path = posix.join("/", decodeURIComponent(served).replace(/^[\w-]+:\/+/, "").replace(/\?\w*$/, ""));
  const [longest] = files.filter((file) => path.endsWith(`/${file}`)).toSorted((one, other) => other.length - one.length);
  const within = files.filter((file) => file.endsWith(path));
  return longest ?? (within.length === 1 ? within[0] : undefined);
}
