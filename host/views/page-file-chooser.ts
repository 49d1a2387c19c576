import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { ChosenFiles, DroppedFiles } from "#common/operations/docked-view-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { BrowserPage } from "../browser/browser-page.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import { safeFileName } from "../browser/safe-file-name.ts";
import type { TellEvent } from "./view-event.ts";

const copying = 1;
const unfoldingMs = 150;

/** Gives a page the files that it asks for, or that the owner drops on it. They lie in a temporary folder as long as the page may read them. */
export class PageFileChooser {
  readonly #page: DevToolsSession;
  readonly #beforeOwnersDeed: () => void;
  #request: { session: DevToolsSession; backendNodeId: number | undefined } | undefined;
  #folder: Promise<string> | undefined;
  #fileCount = 0;

  /** Only the owner gives a page files: what it sends of them is his affair, whatever a step of the agent has left held. */
  constructor(page: BrowserPage, tell: TellEvent, beforeOwnersDeed: () => void) {
    this.#page = page.session;
    this.#beforeOwnersDeed = beforeOwnersDeed;
    page.eachFrame((session) => {
      session.send("Page.setInterceptFileChooserDialog", { enabled: true }).catch(() => {});
      session.on("Page.fileChooserOpened", ({ mode, backendNodeId }) => {
        this.#request = { session, backendNodeId };
        tell({ type: "file-chooser", allowsMultiple: mode === "selectMultiple" });
      });
    });
    void page.ended.then(() => this.#removeFiles());
  }

  async choose(files: ChosenFiles["files"]): Promise<Outcome> {
    const request = this.#request;
    this.#request = undefined;
    if (files.length === 0) return { ok: true };
    if (!request) return { ok: false, error: "The page no longer asks for files. Click its button again." };
    if (!request.backendNodeId) return { ok: false, error: "This page asks for files in a way that works only in your own browser." };
    try {
      const paths = await Promise.all(files.map((file) => this.#write(file)));
      this.#beforeOwnersDeed();
      await request.session.send("DOM.setFileInputFiles", { backendNodeId: request.backendNodeId, files: paths });
      return { ok: true };
    } catch (error) {
      return { ok: false, error: `The files could not be given to the page: ${reasonOf(error)}` };
    }
  }

  async drop({ files, x, y }: Omit<DroppedFiles, "webContentsId">): Promise<Outcome> {
    try {
      const paths = await Promise.all(files.map((file) => this.#write(file)));
      const data = { items: [], files: paths, dragOperationsMask: copying };
      const drag = (type: "dragEnter" | "dragOver" | "drop") => this.#page.send("Input.dispatchDragEvent", { type, x, y, data });
      this.#beforeOwnersDeed();
      await drag("dragEnter");
      await drag("dragOver");
      // Many pages show the place for files only now.
      await sleep(unfoldingMs);
      await drag("dragOver");
      await drag("drop");
      return { ok: true };
    } catch (error) {
      return { ok: false, error: `The files could not be given to the page: ${reasonOf(error)}` };
    }
  }

  async #write({ name, base64 }: ChosenFiles["files"][number]): Promise<string> {
    this.#folder ??= mkdtemp(join(tmpdir(), "daravor-files-"));
    // A folder for each, since two files may have one name.
    const folder = join(await this.#folder, String(++this.#fileCount));
    await mkdir(folder);
    const path = join(folder, safeFileName(name));
    await writeFile(path, base64, "base64");
    return path;
  }

  async #removeFiles(): Promise<void> {
    if (this.#folder) await rm(await this.#folder, { recursive: true, force: true });
  }
}
