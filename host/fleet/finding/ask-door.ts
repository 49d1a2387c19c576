import { request as requestHttp } from "node:http";
import { request as requestHttps } from "node:https";
import type { z } from "zod";

const patienceMs = 800;
const longestAnswer = 20_000;

/** Asks what may be another studio's door. Null where there is none, or it doesn't answer at once. */
export async function askDoor<Schema extends z.ZodType>(address: string, path: string, schema: Schema, body?: object): Promise<z.output<Schema> | null> {
  try {
    return schema.safeParse(JSON.parse(await read(address + path, body))).data ?? null;
  } catch {
    return null;
  }
}

function read(address: string, body: object | undefined): Promise<string> {
  const request = address.startsWith("https:") ? requestHttps : requestHttp;
  return new Promise((resolve, reject) => {
    const options = { method: body ? "POST" : "GET", headers: { "content-type": "application/json" }, agent: false, signal: AbortSignal.timeout(patienceMs) };
    request(address, options, (answer) => {
      let text = "";
      answer.setEncoding("utf8").on("error", reject).on("end", () => (answer.statusCode === 200 ? resolve(text) : reject(new Error("refused"))));
      answer.on("data", (piece: string) => {
        text += piece;
        if (text.length > longestAnswer) answer.destroy(new Error("too long"));
      });
    }).on("error", reject).end(body && JSON.stringify(body));
  });
}
