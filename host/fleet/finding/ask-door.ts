/*
 * Sends one small JSON question to an address and gives back the answer only when it fits the
 * caller's schema. Whatever goes wrong in read, be it a refused connection, a status other than
 * 200, a timeout or broken JSON, ends as null in askDoor, so a caller can ask many addresses
 * without handling errors.
 */
import { request as requestHttp } from "node:http";
import { request as requestHttps } from "node:https";
import type { z } from "zod";
import { doorTokenHeader } from "#common/fleet/door-protocol.ts";

const usualPatienceMs = 800;
const longestAnswer = 20_000;

interface Question {
  body?: object;
  /** Only for a door that has shown whose it is. */
  token?: string;
  patienceMs?: number;
}

/** Asks what may be another studio's door. Null where there is none, or it doesn't answer at once. */
export async function askDoor<Schema extends z.ZodType>(address: string, path: string, schema: Schema, question: Question = {}): Promise<z.output<Schema> | null> {
  try {
    return schema.safeParse(JSON.parse(await read(address + path, question))).data ?? null;
  } catch {
    return null;
  }
}

function read(address: string, { body, token, patienceMs = usualPatienceMs }: Question): Promise<string> {
  const request = address.startsWith("https:") ? requestHttps : requestHttp;
  return new Promise((resolve, reject) => {
    const headers = { "content-type": "application/json", ...(token && { [doorTokenHeader]: token }) };
    // Covers the whole exchange, not only the connecting: a door that sends its answer too slowly
    // is given up as well.
    const options = { method: body ? "POST" : "GET", headers, agent: false, signal: AbortSignal.timeout(patienceMs) };
    request(address, options, (answer) => {
      let text = "";
      answer.setEncoding("utf8").on("error", reject).on("end", () => (answer.statusCode === 200 ? resolve(text) : reject(new Error("refused"))));
      answer.on("data", (piece: string) => {
        text += piece;
        // Destroying the answer emits its error, which rejects the promise.
        if (text.length > longestAnswer) answer.destroy(new Error("too long"));
      });
    }).on("error", reject).end(body && JSON.stringify(body));
  });
}
