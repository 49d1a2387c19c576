import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { Worker } from "node:worker_threads";
import { longestAttachedText } from "#common/attachment-limits.ts";
import workerScript from "./pdf-text-worker.js?raw";

const pdfPatienceMs = 60_000;

/** The text layer of a document, "" without one. Read on a thread of its own: a hostile document can stall or burst only that. */
export function readPdfText(content: Uint8Array): Promise<string> {
  const library = createRequire(import.meta.url).resolve("pdfjs-dist/legacy/build/pdf.mjs");
  const worker = new Worker(workerScript, {
    eval: true,
    workerData: {
      content,
      longestText: longestAttachedText,
      library: pathToFileURL(library).href,
      characterMaps: pathToFileURL(join(dirname(library), "../../cmaps/")).href,
    },
    resourceLimits: { maxOldGenerationSizeMb: 1024 },
  });
  const patience = setTimeout(() => void worker.terminate(), pdfPatienceMs);
  return new Promise<string>((resolve) => {
    worker.once("message", (text) => resolve(String(text)));
    worker.once("error", () => resolve(""));
    worker.once("exit", () => resolve(""));
  }).finally(() => {
    clearTimeout(patience);
    void worker.terminate();
  });
}
