/*
 * Stands in for the model providers, each on a port of its own, while one script decides what they
 * say. A request first gets its headers for browser pages, then Ollama's paths about models are
 * tried, and only a chat path takes a reply from the script. That reply goes out whole or as a
 * stream, in the form that `protocols.ts` gives for the provider. Since the script is shared, a
 * reply without an addressee goes to whichever provider is asked next.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { setTimeout as pause } from "node:timers/promises";
import { readBody, serve, type RunningServer } from "../serve.ts";
import { OllamaModels } from "./ollama-models.ts";
import { protocols, wholeGeminiReply, wholeOllamaReply, type Protocol, type ProviderName } from "./protocols.ts";
import { ReplyScript, type ScriptedReply } from "./reply-script.ts";

/**
 * OpenAI's pattern is open at its beginning, so any prefix before `/chat/completions` will do.
 * Gemini's ignores case because the G is small in `generateContent` and large in
 * `streamGenerateContent`.
 */
const chatPaths: Record<ProviderName, RegExp> = {
  gateway: /^\/v1\/ai\/chat$/,
  claude: /^\/v1\/messages$/,
  openai: /\/chat\/completions$/,
  gemini: /^\/v1beta\/models\/[^/]+:(stream)?generateContent$/i,
  ollama: /^\/api\/chat$/,
};

export interface ModelServers {
  script: ReplyScript;
  ollama: OllamaModels;
  /** The base address of each provider, without a slash at its end. */
  addresses: Record<ProviderName, string>;
  close(): Promise<void>;
}

/** One small server for each model provider, all answering from one script. */
export async function startModelServers(): Promise<ModelServers> {
  const script = new ReplyScript();
  const ollama = new OllamaModels();
  const names = Object.keys(protocols) as ProviderName[];
  const servers = await Promise.all(
    names.map((name) => serve((request, response) => answer(name, request, response, script, ollama))),
  );
  // `Promise.all` keeps the order of the names, so a name and its server share one index.
  const address = (name: ProviderName) => `http://127.0.0.1:${(servers[names.indexOf(name)] as RunningServer).port}`;
  return {
    script,
    ollama,
    addresses: Object.fromEntries(names.map((name) => [name, address(name)])) as ModelServers["addresses"],
    close: async () => void (await Promise.all(servers.map((server) => server.close()))),
  };
}

async function answer(
  provider: ProviderName,
  request: IncomingMessage,
  response: ServerResponse,
  script: ReplyScript,
  ollama: OllamaModels,
): Promise<void> {
  // Must come before anything calls `writeHead`: headers set here are then sent along with each
  // later answer, also with a 404 or a scripted error.
  allowPages(provider, request, response);
  if (request.method === "OPTIONS") return void response.writeHead(204).end();

  const path = new URL(request.url ?? "/", "http://world").pathname;
  const text = await readBody(request);
  const body: unknown = text ? JSON.parse(text) : {};
  if (provider === "ollama" && ollama.answer(`${request.method} ${path}`, body as object, response)) return;
  if (!chatPaths[provider].test(path)) return void response.writeHead(404).end("{}");

  // The reply is taken before the wait, so a model that thinks for long keeps its own reply while
  // later requests take the next ones.
  const reply = script.next({ provider, path, headers: request.headers, body });
  await reply.thinksUntil;
  // A reply with a status is never sent whole; it goes on to `stream`, which writes it as an error
  // even if the request asked for no stream.
  const whole = reply.status === undefined && wholeReply(provider, path, body, reply);
  if (whole) {
    if (reply.pauseMs) await pause(reply.pauseMs);
    response.writeHead(200, { "Content-Type": "application/json" });
    return void response.end(whole);
  }
  await stream(protocols[provider], reply, response);
}

/** Null when the request asks for a stream. */
function wholeReply(provider: ProviderName, path: string, body: unknown, reply: ScriptedReply): string | null {
  // Gemini tells the two kinds apart by path, Ollama by `stream: false` in the body. The other
  // providers get a stream whatever they ask for.
  if (provider === "gemini" && !/:stream/i.test(path)) return wholeGeminiReply(reply);
  if (provider === "ollama" && (body as { stream?: boolean }).stream === false) return wholeOllamaReply(reply);
  return null;
}

async function stream(protocol: Protocol, reply: ScriptedReply, response: ServerResponse): Promise<void> {
  if (reply.status !== undefined) {
    response.writeHead(reply.status, { "Content-Type": "application/json", ...reply.headers });
    return void response.end(protocol.error(reply.pieces.join("")));
  }
  response.writeHead(200, { "Content-Type": protocol.contentType, ...reply.headers });
  response.write(protocol.start?.(reply) ?? "");
  for (const piece of reply.pieces) {
    // A client that has hung up ends the loop here, so the remaining pieces and their pauses are
    // skipped.
    if (response.destroyed) return;
    response.write(protocol.piece(piece));
    if (reply.pauseMs) await pause(reply.pauseMs);
  }
  // Destroying the socket leaves out the protocol's end, so the client has all pieces but no sign
  // that the reply is complete.
  if (reply.isCutOff) response.destroy();
  else response.end(protocol.end(reply));
}

/** As the real services do: Claude answers a page only when the page says that it knows the risk. */
function allowPages(provider: ProviderName, request: IncomingMessage, response: ServerResponse): void {
  const asked = String(request.headers["access-control-request-headers"] ?? "").toLowerCase();
  const consent = "anthropic-dangerous-direct-browser-access";
  // A preflight only names the header that it will send, the request itself carries it, so both
  // places are looked at. Without the consent no CORS header is set, and the browser keeps the
  // reply from the page.
  if (provider === "claude" && !asked.includes(consent) && !request.headers[consent]) return;
  response.setHeader("Access-Control-Allow-Origin", request.headers.origin ?? "*");
  response.setHeader("Access-Control-Allow-Headers", asked || "*");
  response.setHeader("Access-Control-Allow-Methods", "GET, POST, DELETE");
}
