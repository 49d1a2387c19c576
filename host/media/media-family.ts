import { readFile } from "node:fs/promises";
import type { MediaOperations } from "#common/operations/media-operations.ts";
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
        return await saveAttachment(files, attachment);
      } catch (error) {
        return { ok: false, error: `The file could not be stored: ${reasonOf(error)}` };
      }
    },
    async extractPdfText({ dataUrl, filePath }) {
      if (dataUrl) return { text: await readPdfText(bytesOfDataUrl(dataUrl) ?? Buffer.alloc(0)) };
      const file = filePath ? await files.find(filePath) : null;
      if (!file || file.size > largestDocumentBytes) return { text: "" };
      return { text: await readPdfText(await readFile(file.path)) };
    },
    async readTextFile({ filePath }) {
      const file = await files.find(filePath);
      if (!file || file.size > largestTextBytes) return { text: "" };
      const text = decode(await readFile(file.path));
      return { text: text.includes("\0") ? "" : text };
    },
    getBridgeAuthToken: async () => ({ ok: true, token, mediaReadToken }),
  };
  return () => operations;
}

/** Windows' letters from 0x80 on, where the usual standard has none. Node's own decoder takes that standard for Windows'. */
const windowsLetters = "€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ";

/** Many a bank still writes its lists as older Windows programs do. */
function decode(bytes: Buffer): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return bytes.toString("latin1").replaceAll(/[\u0080-\u009f]/g, (letter) => windowsLetters.charAt(letter.charCodeAt(0) - 0x80));
  }
}
