import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, relative } from "node:path";
import { serve } from "../serve.ts";

/**
 * Small models that the real libraries load. The voice hums: 60 ms for each sound, at a pitch that goes by the voice. The recogniser
 * hears "run the checks." in anything loud, as in the recording beside this file. The voiceprint goes by the loudest tones.
 */
export const smallModelsFolder = join(import.meta.dirname, "models");

export interface ModelRepository {
  address: string;
  /** "stalls": of each large file only the first half comes, and the connection stays open. */
  fault: "none" | "stalls" | "other file";
  /** What was asked for of each large file, such as "bytes=0-". */
  ranges: string[];
  close(): Promise<void>;
}

/** The public repository of models, as the host and the page's workers ask it. */
export async function startModelRepository(modelsFolder = smallModelsFolder): Promise<ModelRepository> {
  const server = await serve((request, response) => {
    response.setHeader("access-control-allow-origin", "*");
    const path = decodeURIComponent(new URL(request.url ?? "", "http://host").pathname);
    const [, listed] = /^\/api\/models\/([\w./-]+)\/tree\/main$/.exec(path) ?? [];
    if (listed && existsSync(join(modelsFolder, listed))) return void response.end(JSON.stringify(listFiles(join(modelsFolder, listed))));
    const file = join(modelsFolder, path.replace("/resolve/main/", "/"));
    if (!path.includes("/resolve/main/") || !existsSync(file)) return void response.writeHead(404).end();

    const content = readFileSync(file);
    const range = request.headers.range ?? "";
    const start = Number(/^bytes=(\d+)-$/.exec(range)?.[1] ?? 0);
    const rest = content.subarray(start);
    response.writeHead(range ? 206 : 200, { "content-length": rest.length });
    if (!file.endsWith(".onnx")) return void response.end(rest);
    repository.ranges.push(range);
    if (repository.fault === "stalls") response.write(rest.subarray(0, rest.length / 2));
    else response.end(repository.fault === "other file" ? Buffer.alloc(rest.length) : rest);
  });
  const repository: ModelRepository = { address: `http://127.0.0.1:${server.port}`, fault: "none", ranges: [], close: server.close };
  return repository;
}

function listFiles(folder: string) {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  return files.map(({ parentPath, name }) => {
    const path = join(parentPath, name);
    const content = readFileSync(path);
    const about = { type: "file", path: relative(folder, path).replaceAll("\\", "/"), size: content.length };
    return name.endsWith(".onnx") ? { ...about, lfs: { oid: createHash("sha256").update(content).digest("hex") } } : about;
  });
}
