/*
 * Follows each download from its announcement to its end and tells its page how it goes. The
 * browser writes into a hidden folder under the download's guid, and that guid links the
 * announcement, the progress events and the file. When the browser reports completion and the
 * permission is given, the file moves to the downloads folder under a free name; otherwise it is
 * removed. The folder has to be prepared before pages download anything.
 */
import { mkdir, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Protocol } from "devtools-protocol";
import type { DownloadProgress } from "#common/operations/docked-view-operations.ts";
import { claimFreeName } from "./claim-free-name.ts";
import type { DevToolsSession } from "./page-session.ts";
import { safeFileName } from "./safe-file-name.ts";

const progressIntervalMs = 250;

interface RunningDownload {
  name: string;
  /** Without a yes, it goes again. */
  mayStay: Promise<boolean>;
  toldAt: number;
  tell(progress: DownloadProgress): void;
}

/** What the pages of one browser download: each file gets its name only once it is complete. */
export class Downloads {
  readonly #browser: DevToolsSession;
  readonly #folder: string;
  readonly #unfinishedFolder: string;
  readonly #running = new Map<string, RunningDownload>();

  constructor(browser: DevToolsSession, folder: string, profileName: string) {
    this.#browser = browser;
    this.#folder = folder;
    this.#unfinishedFolder = join(folder, ".unfinished", profileName);
    browser.on("Browser.downloadProgress", (progress) => void this.#follow(progress));
  }

  get areRunning(): boolean {
    return this.#running.size > 0;
  }

  async prepare(): Promise<void> {
    // After a crash it still holds what can never be finished.
    await rm(this.#unfinishedFolder, { recursive: true, force: true });
    await mkdir(this.#unfinishedFolder, { recursive: true });
    await this.accept();
  }

  /** Every browser context has to be told for itself. */
  async accept(browserContextId?: string): Promise<void> {
    await this.#browser.send("Browser.setDownloadBehavior", {
      behavior: "allowAndName", downloadPath: this.#unfinishedFolder, eventsEnabled: true, browserContextId,
    });
  }

  begin({ guid, suggestedFilename }: Protocol.Page.DownloadWillBeginEvent, tell: RunningDownload["tell"], mayStay: Promise<boolean>): void {
    const name = safeFileName(suggestedFilename);
    // Counting from now, the first "running" can follow 250 ms after "started" at the earliest.
    this.#running.set(guid, { name, toldAt: Date.now(), tell, mayStay });
    tell({ downloadId: guid, name, state: "started", path: "", receivedBytes: 0, totalBytes: 0 });
  }

  async #follow({ guid, state, receivedBytes, totalBytes }: Protocol.Browser.DownloadProgressEvent): Promise<void> {
    const download = this.#running.get(guid);
    // Progress of a download that was never begun here, or has already ended, is passed over.
    if (!download) return;
    const { name, tell } = download;
    const progress = { downloadId: guid, name, path: "", receivedBytes, totalBytes };
    if (state === "inProgress") {
      // Told at 1000, an event at 1200 is dropped and one at 1250 goes through. Only this state is
      // held back, so the end is told however soon it comes.
      if (Date.now() - download.toldAt < progressIntervalMs) return;
      download.toldAt = Date.now();
      return tell({ ...progress, state: "running" });
    }
    // The answer is awaited only for a complete file. Until it comes, the entry stays in the map,
    // so the download still counts as running.
    const isKept = state === "completed" && (await download.mayStay);
    this.#running.delete(guid);
    const path = isKept ? await this.#keep(guid, name) : "";
    if (state === "completed" && !isKept) await rm(join(this.#unfinishedFolder, guid), { force: true });
    // An empty path means "canceled", also where the browser completed the file but it was refused
    // or couldn't be moved.
    tell({ ...progress, path, state: path ? "completed" : "canceled" });
  }

  /** Answers where the file lies now, or "" when it could not be kept. */
  async #keep(guid: string, name: string): Promise<string> {
    const unfinished = join(this.#unfinishedFolder, guid);
    try {
      const path = await claimFreeName(this.#folder, name);
      // Replaces the empty file that holds the name. If "report.pdf" is taken, that is "report
      // (1).pdf".
      await rename(unfinished, path);
      return path;
    } catch (error) {
      console.error(`[DaraVor Host] the download ${name} could not be kept`, error);
      await rm(unfinished, { force: true });
      return "";
    }
  }
}
