/*
 * Keeps the files of bots on disk, in one folder for each bot. Pictures and recordings go through
 * one private save, which puts a digest of the content in the name; pages have a fixed or given
 * name in a folder for their workspace. Pictures are later named as "bot/file", and deleting or
 * sending one takes that apart again and checks it before the disk is touched. Nothing is held in
 * memory, so the folder is the only record.
 */
import { createHash } from "node:crypto";
import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { mkdir, readdir, readFile, rm, stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { basename, extname, join } from "node:path";
import { botIdPattern } from "#common/net/bot-files.ts";
import type { BotOperations, SavedBotFace } from "#common/operations/bot-operations.ts";
import { safeFileName } from "../browser/safe-file-name.ts";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { mediaTypeOfFile } from "../media/media-types.ts";

/**
 * The keys serve as types in data URLs and as file endings alike, so a JPEG is stored as ".jpeg",
 * and a name with ".jpg" is not served.
 */
const imageTypes: Record<string, string> = { png: "image/png", jpeg: "image/jpeg", webp: "image/webp", gif: "image/gif" };
const inlineImage = /^data:image\/(\w+);base64,/;
/**
 * The parts are the bot, the file's name and its ending. Exactly one slash fits, and the name can
 * have no dot but the one before the ending.
 */
const imageFile = /^([^/]+)\/([\w-]+\.(\w+))$/;
/** Whole portraits; the others are expressions of theirs. */
const portraitFile = /^(?:avatar|neutral)-[\w-]+\.(?:png|jpeg|webp|gif)$/;

type BotPage = Parameters<BotOperations["botWorkspaceWriteUi"]>[0];

/** A folder for each bot, with its pictures, recordings and pages. */
export class BotFiles {
  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
  }

  /** Answers the file's name. It tells the content, so a picture that is still in use is never written over. */
  saveImage(botId: string, slot: string, dataUrl: string): string {
    // The pattern needs just the start, so the search is spared a text of perhaps megabytes. If
    // nothing matches, the type stays empty and the check below refuses the picture.
    const [start = "", type = ""] = inlineImage.exec(dataUrl.slice(0, 100)) ?? [];
    const image = Buffer.from(dataUrl.slice(start.length), "base64");
    if (!imageTypes[type] || image.length === 0) throw new Error("This is no picture that can be stored.");
    return basename(this.#save(botId, slot, image, `.${type}`));
  }

  /** Answers the file's path. */
  saveVoiceClip(botId: string, mood: string, fileName: string, clip: Buffer): string {
    // The name's ending decides, not the content. Video counts too, as a recording may come in
    // such a container.
    const isSound = /^(?:audio|video)\//.test(mediaTypeOfFile(fileName));
    if (!isSound || clip.length === 0) throw new Error("This is no recording that can be stored.");
    return this.#save(botId, `botvoice_${mood}`, clip, extname(fileName).toLowerCase());
  }

  #save(botId: string, slot: string, content: Buffer, ending: string): string {
    // 16 hex digits are 64 bits of the hash. The same content in the same slot gives the same
    // path, so storing it again adds no file.
    const digest = createHash("sha256").update(content).digest("hex").slice(0, 16);
    const folder = join(this.#folder, botId);
    // Dots in the slot must go as well: with a second dot in the name, imageFile would no longer
    // match and the picture could be neither shown nor deleted.
    const path = join(folder, `${safeFileName(slot).replace(/[^\w-]/g, "_")}-${digest}${ending}`);
    mkdirSync(folder, { recursive: true });
    writeFileAtomically(path, content);
    return path;
  }

  /** Answers the file's path. */
  async savePage({ botId, workspaceId, htmlContent, fileNameOverride }: BotPage): Promise<string> {
    const folder = join(this.#folder, botId, safeFileName(workspaceId));
    const path = join(folder, fileNameOverride ?? `${botId}-workspace-app.html`);
    await mkdir(folder, { recursive: true });
    // The name has no digest, so a newer page replaces the older one of the same workspace.
    writeFileAtomically(path, htmlContent);
    return path;
  }

  /** Answers the names of the files that were there. */
  purge(botId: string): string[] {
    const folder = join(this.#folder, botId);
    // The names have to be read before the folder is removed.
    const files = filesIn(folder);
    rmSync(folder, { recursive: true, force: true });
    return files;
  }

  /** All portraits of all bots. */
  async portraits(): Promise<SavedBotFace[]> {
    const bots = await readdir(this.#folder).catch(() => []);
    const faces = bots.filter((botId) => botIdPattern.test(botId)).map(async (botId) => {
      // Something in the folder that is no folder itself, or can't be read, counts as a bot
      // without portraits.
      const names = (await readdir(join(this.#folder, botId)).catch(() => [])).filter((name) => portraitFile.test(name));
      return Promise.all(names.map((name) => this.#portrait(botId, name)));
    });
    return (await Promise.all(faces)).flat();
  }

  async #portrait(botId: string, name: string): Promise<SavedBotFace> {
    const path = join(this.#folder, botId, name);
    // The time of the last write serves as createdAt, so storing the same picture again makes it
    // look new.
    const [image, { mtimeMs }] = await Promise.all([readFile(path), stat(path)]);
    const fileName = `${botId}/${name}`;
    return { id: fileName, fileName, botId, createdAt: Math.round(mtimeMs), dataUrl: `data:image/${extname(name).slice(1)};base64,${image.toString("base64")}` };
  }

  /** Takes a picture's "bot/file". */
  async deleteImage(file: string): Promise<void> {
    const [, botId = "", name = "", type = ""] = imageFile.exec(file) ?? [];
    if (!imageTypes[type] || !botIdPattern.test(botId)) throw new Error("This is no bot's picture.");
    // With force, a picture that is already gone is no error.
    await rm(join(this.#folder, botId, name), { force: true });
  }

  /** Sends the picture that the address names as "bot/file". */
  readonly sendImage = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    // The request has just a path and query, and URL needs some host to parse them.
    const file = new URL(request.url ?? "", "http://host").searchParams.get("file") ?? "";
    const [, botId = "", name = "", type = ""] = imageFile.exec(file) ?? [];
    const contentType = imageTypes[type];
    const image = contentType && botIdPattern.test(botId) ? await readFile(join(this.#folder, botId, name)).catch(() => null) : null;
    if (!contentType || !image) return void response.writeHead(404).end("Not found");
    // Browsers may keep the picture for a year (31,536,000 seconds) without asking, because other
    // content would have another name.
    response.writeHead(200, { "content-type": contentType, "cache-control": "private, max-age=31536000, immutable" }).end(image);
  };
}

/**
 * Gives bare names, without the folders they are in: a page in "_shop" is listed by its file name.
 * A missing folder gives an empty list.
 */
function filesIn(folder: string): string[] {
  try {
    return readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile()).map(({ name }) => name);
  } catch {
    return [];
  }
}
