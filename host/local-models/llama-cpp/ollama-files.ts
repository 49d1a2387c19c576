import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { z } from "zod";

export interface ModelFiles {
  weights: string;
  /** Lets the model read pictures, where that is a file of its own. */
  projector?: string;
}

const manifestSchema = z.object({
  layers: z.array(z.object({ mediaType: z.string(), digest: z.string().regex(/^sha256:[0-9a-f]{64}$/) })),
});

/** Ollama lays these over the weights by itself; another program would answer without them. */
const onlyForOllama = /\.(adapter|system|messages)$/;

export function ollamaFolders(): string[] {
  const own = join(homedir(), ".ollama", "models");
  return [process.env["OLLAMA_MODELS"] ?? own, own, "/usr/share/ollama/.ollama/models", "/var/lib/ollama/models"];
}

/** The files that Ollama keeps of a model, or null where another program can't use them. */
export async function findOllamaFiles(modelId: string, folders: readonly string[]): Promise<ModelFiles | null> {
  const manifest = manifestPath(modelId);
  if (!manifest) return null;
  for (const folder of folders) {
    const text = await readFile(join(folder, "manifests", manifest), "utf8").catch(() => null);
    if (text === null) continue;
    const { layers } = manifestSchema.parse(JSON.parse(text));
    const fileOf = (kind: string) => {
      const layer = layers.find(({ mediaType }) => mediaType === `application/vnd.ollama.image.${kind}`);
      return layer && join(folder, "blobs", layer.digest.replace(":", "-"));
    };
    const weights = fileOf("model");
    if (!weights || layers.some(({ mediaType }) => onlyForOllama.test(mediaType))) return null;
    return { weights, projector: fileOf("projector") };
  }
  return null;
}

/** For "name", "name:tag", "owner/name:tag" and "host/owner/name:tag". */
function manifestPath(modelId: string): string | null {
  const [path = "", tag = "latest"] = modelId.trim().split(":");
  const names = path.split("/");
  const place = ["registry.ollama.ai", "library"].slice(0, Math.max(0, 3 - names.length));
  const parts = [...place, ...names, tag];
  return parts.length === 4 && parts.every((part) => /^\w[\w.-]*$/.test(part)) ? join(...parts) : null;
}
