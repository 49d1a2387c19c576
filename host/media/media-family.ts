/*
 * Gives the page its media operations: storing attachments, reading the text of PDFs and text
 * files, and handing over the bridge's two tokens. File paths are looked up through
 * MediaFiles.find, so what it doesn't open yields empty text, just as a file that is too large
 * does.
 */
import { readFile } from "node:fs/promises";
import type { MediaOperations } from "#common/operations/media-operations.ts";
import { decodeText } from "#common/text/decode-text.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { BridgeTokens } from "./bridge-tokens.ts";
import type { MediaFiles } from "./media-files.ts";
import { readPdfText } from "./pdf-text.ts";
import { bytesOfDataUrl, saveAttachment } from "./save-attachment.ts";

const largestDocumentBytes = 256 * 1024 * 1024;
const largestTextBytes = 10_000_000;

export function mediaFamily(files: MediaFiles, { token, mediaReadToken }: BridgeTokens): () => MediaOperations {
  const operations: MediaOperations = {
    async saveMediaAttachment(attachment) {
      try {
        // Without await, a rejection would pass by this catch and reach the caller as an error
        // instead of an answer.
        return await saveAttachment(files, attachment);
      } catch (error) {
        return { ok: false, error: `The file could not be stored: ${reasonOf(error)}` };
      }
    },
    async extractPdfText({ dataUrl, filePath }) {
      // Data sent along wins over a path. A data URL that can't be read becomes an empty buffer.
      if (dataUrl) return { text: await readPdfText(bytesOfDataUrl(dataUrl) ?? Buffer.alloc(0)) };
      const file = filePath ? await files.find(filePath) : null;
      if (!file || file.size > largestDocumentBytes) return { text: "" };
      return { text: await readPdfText(await readFile(file.path)) };
    },
    async readTextFile({ filePath }) {
      const file = await files.find(filePath);
      if (!file || file.size > largestTextBytes) return { text: "" };
      const text = decodeText(await readFile(file.path));
      // A zero character marks a file that isn't text, such as a program, and none of it is given
      // back.
      return { text: text.includes("\0") ? "" : text };
    },
    getBridgeAuthToken: async () => ({ ok: true, token, mediaReadToken }),
  };
  return () => operations;
}
