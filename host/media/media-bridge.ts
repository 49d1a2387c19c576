/*
 * Serves media to the page and takes in files from it, each request only with the right token.
 * Reading looks at the "path" parameter first and sends a local file, in parts if asked; without a
 * path it passes on what the "url" parameter names. Uploads go to the attachments folder and are
 * answered in JSON. Both ways of reading set their type and policy through allowNothing before any
 * byte is sent, and end in pass.
 */
import { createReadStream } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { json } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { storedMediaUrl } from "#common/net/media-bridge.ts";
import { mediaAttachmentSchema, type StoredMedia } from "#common/operations/media-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { Refusal } from "../server/outside-fetch.ts";
import type { BridgeTokens } from "./bridge-tokens.ts";
import { readByteRange } from "./byte-range.ts";
import type { MediaFiles, OpenedFile } from "./media-files.ts";
import { harmlessType, mediaTypeOfFile } from "./media-types.ts";
import { saveAttachment } from "./save-attachment.ts";
import { openWebMedia } from "./web-media.ts";

/** Foreign files stand on the studio's own origin here: no script, no frame, no request may come out of them. */
const nothingRuns = "default-src 'none'; img-src 'self' data:; media-src 'self' data:; style-src 'unsafe-inline'";
/** These tell a player how to go on asking. */
const passedHeaders = ["content-encoding", "content-length", "content-range", "accept-ranges", "last-modified", "etag"];

/** The bridge's two addresses for media. */
export class MediaBridge {
  readonly #files: MediaFiles;
  readonly #tokens: BridgeTokens;

  constructor(files: MediaFiles, tokens: BridgeTokens) {
    this.#files = files;
    this.#tokens = tokens;
  }

  /**
   * An arrow function in a field keeps its "this" when it is taken off the object and handed to a
   * server as a plain listener, as upload does too.
   */
  readonly read = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const { searchParams } = new URL(request.url ?? "", "http://host");
    if (!this.#tokens.mayRead(searchParams)) return refuse(response, 403, "Only the studio's own page may ask this.");
    const path = searchParams.get("path");
    if (path) {
      const file = await this.#files.find(path);
      return file ? sendFile(file, request, response) : refuse(response, 404, "This file is gone, or not open to the studio.");
    }
    return sendFromWeb(searchParams, request, response);
  };

  readonly upload = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    if (!this.#tokens.mayAsk(request)) return refuse(response, 403, "Only the studio's own page may ask this.");
    const stored = await this.#store(request);
    // A file that couldn't be stored still gets a JSON answer with its reason, under status 422.
    response.writeHead(stored.ok ? 200 : 422, { "content-type": "application/json" }).end(JSON.stringify(stored));
  };

  async #store(request: IncomingMessage): Promise<StoredMedia> {
    try {
      const name = new URL(request.url ?? "", "http://host").searchParams.get("name");
      // Without a name the body is JSON that describes an attachment; with one, the body is the
      // file itself and is streamed to disk. The await keeps a failed save inside this try, so
      // that it becomes an answer and not a rejection.
      if (name === null) return await saveAttachment(this.#files, mediaAttachmentSchema.parse(await json(request)));
      const filePath = await this.#files.save(name, request, Number(request.headers["content-length"] ?? 0));
      return { ok: true, mediaUrl: storedMediaUrl(filePath), filePath };
    } catch (error) {
      return { ok: false, error: `The file could not be stored: ${reasonOf(error)}` };
    }
  }
}

async function sendFile({ path, size, changedAt }: OpenedFile, request: IncomingMessage, response: ServerResponse): Promise<void> {
  // Size and time of change stand for the content: 10 bytes changed at 1000 ms give "10-1000".
  // With "no-cache" the browser asks again each time, and a matching tag spares it the body.
  const etag = `"${size}-${changedAt.getTime()}"`;
  allowNothing(response, mediaTypeOfFile(path));
  response.setHeader("cache-control", "private, no-cache").setHeader("etag", etag).setHeader("accept-ranges", "bytes");
  if (request.headers["if-none-match"] === etag) return void response.writeHead(304).end();
  const range = readByteRange(request.headers.range, size);
  if (range === "outside") return void response.writeHead(416, { "content-range": `bytes */${size}` }).end();
  if (range) response.setHeader("content-range", `bytes ${range.start}-${range.end}/${size}`);
  // Both ends of a range count, hence the + 1: bytes 2-4 of 10 are 3 bytes, sent with status 206.
  // createReadStream includes its end as well, so the range fits it unchanged.
  response.writeHead(range ? 206 : 200, { "content-length": range ? range.end - range.start + 1 : size });
  await pass(createReadStream(path, range ?? {}), response);
}

async function sendFromWeb(parameters: URLSearchParams, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const pageLeft = new AbortController();
  // When the player hangs up, the request to the web is given up too. After a complete answer
  // "close" also comes, but then nothing is left to stop.
  response.on("close", () => pageLeft.abort());
  const { range } = request.headers;
  try {
    const headers = { accept: "*/*", ...(range && { range }) };
    const answer = await openWebMedia(parameters.get("url") ?? "", parameters.get("type") === "audio", headers, pageLeft.signal);
    const status = answer.statusCode ?? 502;
    if (status !== 200 && status !== 206) {
      // The body won't be read, so the connection is dropped here instead of being left waiting.
      answer.destroy();
      return refuse(response, 502, `The address answered with status ${status}.`);
    }
    allowNothing(response, harmlessType(answer.headers["content-type"]));
    // Only the listed headers go on, so a cookie from the service doesn't reach the page. The body
    // is piped on as it came, which is why its encoding and length must go along.
    for (const name of passedHeaders) {
      const value = answer.headers[name];
      if (value) response.setHeader(name, value);
    }
    response.writeHead(status);
    await pass(answer, response);
  } catch (error) {
    // Only a Refusal carries words meant for the page; other errors get a general sentence.
    refuse(response, 502, error instanceof Refusal ? error.message : "The address can't be reached.");
  }
}

function allowNothing(response: ServerResponse, type: string): void {
  // The browser's own viewer for documents doesn't open in a sandbox; it lets no script out either.
  const policy = type === "application/pdf" ? nothingRuns : `${nothingRuns}; sandbox`;
  response.setHeader("content-type", type).setHeader("content-security-policy", policy);
}

/** A player that has heard enough hangs up in the middle: that is no failure. */
async function pass(content: NodeJS.ReadableStream, response: ServerResponse): Promise<void> {
  await pipeline(content, response).catch(() => response.destroy());
}

function refuse(response: ServerResponse, status: number, reason: string): void {
  // Once the headers are out, no status can be sent any more; cutting the connection is the only
  // way left to show the failure.
  if (response.headersSent || response.destroyed) return void response.destroy();
  response.writeHead(status, { "content-type": "text/plain; charset=utf-8" }).end(reason);
}
