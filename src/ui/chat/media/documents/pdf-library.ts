/*
 * Sets up pdf.js on import and opens documents with it. The build turns the library's own files
 * into addresses, kept by file name; the worker's address is taken from there, and BuiltInParts
 * looks up the others when pdf.js asks for them.
 */
import { getDocument, GlobalWorkerOptions, type PDFDocumentLoadingTask } from "pdfjs-dist/legacy/build/pdf.mjs";

export { TextLayer } from "pdfjs-dist/legacy/build/pdf.mjs";

/** The worker, and the fonts, character maps and decoders that some documents need. */
const parts = import.meta.glob<string>(
  [
    "/node_modules/pdfjs-dist/legacy/build/pdf.worker.min.mjs",
    "/node_modules/pdfjs-dist/{cmaps,standard_fonts,wasm}/*.{bcmap,pfb,ttf,wasm}",
  ],
  { eager: true, query: "?url", import: "default" },
);
/**
 * Keeps the last piece of each path, so ".../wasm/a.wasm" is found as "a.wasm". Two files of one
 * name in different folders would replace each other.
 */
const addresses = new Map(Object.entries(parts).map(([path, address]) => [path.split("/").at(-1), address]));

GlobalWorkerOptions.workerSrc = addresses.get("pdf.worker.min.mjs") ?? "";

/**
 * Handed over as a class, of which pdf.js makes its own instance. With useWorkerFetch off, the
 * parts are asked for here and not fetched by the worker.
 */
class BuiltInParts {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const address = addresses.get(filename);
    if (!address) throw new Error(`The part ${filename} is missing.`);
    return new Uint8Array(await (await fetch(address)).arrayBuffer());
  }
}

export function openPdf(address: string): PDFDocumentLoadingTask {
  return getDocument({
    url: address,
    BinaryDataFactory: BuiltInParts,
    useWorkerFetch: false,
    cMapPacked: true,
    isEvalSupported: false,
    // A long document is fetched as far as its reader gets.
    disableAutoFetch: true,
    disableStream: true,
  });
}
