import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { dirname, join } from "node:path";
import { createId } from "#common/ids.ts";
import { stepFramePath, type PicturedStep, type StepFrame } from "#common/operations/step-frame-operations.ts";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { readOrSetAside } from "../data/kept-record.ts";

const mostFrames = 60;
const mostChats = 40;
/** A new chat is stored a little later than its first pictures. */
const newChatMs = 60 * 60_000;
const listName = "frames.json";
const pictureFile = /^[0-9a-f]{32}\/frame_\d+_\w+\.jpg$/;

interface StepFramesOptions {
  folder: string;
  /** The ids of all chats that are still there. */
  listChatIds: () => readonly string[];
}

/** The pictures of the agent's last steps: a folder for each chat. */
export class StepFrames {
  readonly #options: StepFramesOptions;

  constructor(options: StepFramesOptions) {
    this.#options = options;
    this.#tidy();
  }

  keep({ chatId, actionType, summary, url }: PicturedStep, picture: Buffer): void {
    const folder = this.#folderOf(chatId);
    if (!existsSync(folder)) {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      this.#tidy();
    }
    const id = createId("frame");
    writeFileSync(join(folder, `${id}.jpg`), picture, { mode: 0o600 });
    const address = `${stepFramePath}?file=${nameOf(chatId)}/${id}.jpg`;
    const frames = [...this.list(chatId), { id, timestamp: Date.now(), actionType, summary, url, address }];
    const kept = frames.slice(-mostFrames);
    writeFileAtomically(join(folder, listName), JSON.stringify(kept), 0o600);
    for (const frame of frames.slice(0, -mostFrames)) rmSync(join(folder, `${frame.id}.jpg`), { force: true });
  }

  list(chatId: string): StepFrame[] {
    const told = { nameForOwner: "The list of pictures of a chat's steps", dataFolder: dirname(this.#options.folder) };
    return readOrSetAside(join(this.#folderOf(chatId), listName), (text) => JSON.parse(text) as StepFrame[], told) ?? [];
  }

  /** Sends the picture that the address names as "chat/file". */
  readonly sendPicture = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const file = new URL(request.url ?? "", "http://host").searchParams.get("file") ?? "";
    const picture = pictureFile.test(file) ? await readFile(join(this.#options.folder, file)).catch(() => null) : null;
    if (!picture) return void response.writeHead(404).end("Not found");
    response.writeHead(200, { "content-type": "image/jpeg", "cache-control": "private, max-age=31536000, immutable" }).end(picture);
  };

  #folderOf(chatId: string): string {
    return join(this.#options.folder, nameOf(chatId));
  }

  /** Deleted chats take their pictures along, and of very many chats only the last ones keep theirs. */
  #tidy(): void {
    const { folder, listChatIds } = this.#options;
    if (!existsSync(folder)) return;
    const present = new Set(listChatIds().map(nameOf));
    const chats = readdirSync(folder).map((name) => ({ name, usedAt: statSync(join(folder, name)).mtimeMs }));
    const byUse = chats.toSorted((one, other) => other.usedAt - one.usedAt);
    for (const [index, { name, usedAt }] of byUse.entries()) {
      const isGone = !present.has(name) && Date.now() - usedAt > newChatMs;
      if (isGone || index >= mostChats) rmSync(join(folder, name), { recursive: true, force: true });
    }
  }
}

/** A chat's id may be any text. */
function nameOf(chatId: string): string {
  return createHash("sha256").update(chatId).digest("hex").slice(0, 32);
}
