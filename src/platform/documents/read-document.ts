import { cutNoteOf } from "#common/attachment-limits.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { documentEnding } from "#common/projects/secrets/secrets-in-document.ts";
import { fileName } from "#common/text/file-name.ts";
import { bridgeAddress } from "../bridge-address.ts";
import { loadCachedBridgeTokens } from "../bridge-tokens.ts";
import { getShellBridge } from "../shell/shell-bridge.ts";

/** What such a file on this computer says, as models read it when it is attached to a message; "" for any other file, and without words. */
export async function readDocument(path: string): Promise<string> {
  if (!documentEnding.test(path)) return "";
  const text = /\.pdf$/i.test(path) ? (await getShellBridge()?.extractPdfText?.({ filePath: path }))?.text : await readOfficeFile(path);
  return text ? hideSecrets(fileName(path), text) + cutNoteOf(text) : "";
}

async function readOfficeFile(path: string): Promise<string> {
  const bytes = await readBytes(path);
  if (!bytes) return "";
  const { readOfficeText } = await import("./office-text.ts");
  return readOfficeText(bytes);
}

/** Null for a file that is gone, larger than `most`, or not open to the studio. */
export async function readBytes(path: string, most = Infinity): Promise<Uint8Array | null> {
  await loadCachedBridgeTokens();
  const answer = await fetch(bridgeAddress({ path }));
  if (answer.ok && Number(answer.headers.get("content-length")) <= most) return new Uint8Array(await answer.arrayBuffer());
  await answer.body?.cancel();
  return null;
}
