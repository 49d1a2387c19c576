/*
 * Takes from an HTTP request what the bridge needs: the bearer token of its headers, or an empty
 * string, and the parsed JSON of its body.
 */
import type { IncomingMessage } from "node:http";

const largestRequest = 1_000_000;

export function tokenOf({ headers }: IncomingMessage): string {
  return /^Bearer (\S+)$/i.exec(headers.authorization ?? "")?.[1] ?? "";
}

/** Null for what can't be read, or is too long. */
export async function readBody(request: IncomingMessage, largest = largestRequest): Promise<unknown> {
  if (Number(request.headers["content-length"]) > largest) return null;
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += (chunk as Buffer).length;
    // The header may be missing, so the bytes are counted as they arrive too.
    if (size > largest) return null;
    chunks.push(chunk as Buffer);
  }
  try {
    return JSON.parse(Buffer.concat(chunks).toString());
  } catch {
    return null;
  }
}
