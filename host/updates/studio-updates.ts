/*
 * Finds out whether a newer version is published, has it prepared in the data folder and hands the
 * finished change to the launcher once no chat is at work. One way in waits for the preparation
 * and the other answers at once, but both look for a newer version first and then share a single
 * run. Obstacles are looked up before the preparation, after it and right before the change,
 * because the owner can alter things in between. Failures up to then become answers, and later
 * ones can only go to the owner as a notice.
 */
import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { CentralUpdateStatus, UpdateAnswer } from "#common/operations/update-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { Launcher } from "./launcher.ts";
import type { PublishedVersion, VersionSource } from "./sources/version-source.ts";
import type { VersionChange } from "./version-change.ts";

const lookAgainMs = 2000;
/** The answer has to reach the page first. */
const lastWordsMs = 500;

interface UpdateOptions {
  root: string;
  dataFolder: string;
  version: string;
  findPublished: VersionSource;
  launcher: Pick<Launcher, "changeVersion">;
  /** A turn would end with the host. */
  isAtWork: () => boolean;
  /** For the owner, whoever has asked for the update. */
  tell: (notice: string) => void;
}

/** Brings this installation to the version that was published last. */
export class StudioUpdates {
  readonly #options: UpdateOptions;
  readonly #restartListeners = new Set<() => void>();
  /**
   * It stays set after a successful preparation, so a later request gets the same message and
   * doesn't empty the folder that the waiting restart needs. A failed preparation or an obstacle
   * at the restart sets it back to null, which lets a new attempt begin.
   */
  #running: Promise<string> | null = null;

  constructor(options: UpdateOptions) {
    this.#options = options;
  }

  /** Gives back what takes the listener away. */
  onRestart(listener: () => void): () => void {
    this.#restartListeners.add(listener);
    return () => void this.#restartListeners.delete(listener);
  }

  async check(): Promise<CentralUpdateStatus> {
    const { version: currentVersion, findPublished } = this.#options;
    const { version, name, publishedAt, notes, isNewer, findObstacle } = await findPublished();
    return {
      currentVersion, currentBuildIso: publishedAt, githubConnected: true, githubLatestVersion: version, githubReleaseName: name, githubPublishedAt: publishedAt,
      githubExeDownloadUrl: "", githubNotes: notes, githubUpdateAvailable: isNewer, localFleetUpdateUrl: "", checkedAt: Date.now(),
      problem: isNewer ? await findObstacle() : "",
    };
  }

  /** Answers once the new version is ready, and then starts it. */
  async update(): Promise<UpdateAnswer> {
    try {
      const published = await this.#find();
      return { ok: true, message: published ? await this.#begin(published) : "This is the newest version." };
    } catch (error) {
      return { ok: false, message: reasonOf(error) };
    }
  }

  /** For another device, which doesn't wait for the end. */
  async order(deviceName: string): Promise<UpdateAnswer> {
    try {
      const published = await this.#find();
      if (!published) return { ok: true, message: "It has the newest version already." };
      // Nobody awaits this run, so its failure can't be part of the answer and goes to the owner
      // through tell.
      this.#begin(published).catch((error: unknown) => this.#options.tell(`The update that ${deviceName} has asked for didn't work: ${reasonOf(error)}`));
      return { ok: true, message: `It loads version ${published.version} and restarts as soon as no chat is at work there.` };
    } catch (error) {
      return { ok: false, message: reasonOf(error) };
    }
  }

  async #find(): Promise<PublishedVersion | null> {
    const published = await this.#options.findPublished();
    if (!published.isNewer) return null;
    await refuseAtObstacle(published);
    return published;
  }

  /** Whoever asks meanwhile waits for the same. */
  #begin(published: PublishedVersion): Promise<string> {
    // A later caller's version is ignored while a run is held: if 2.0.0 is being prepared and
    // somebody finds 2.1.0, he still gets the message about 2.0.0.
    this.#running ??= this.#prepare(published).catch((error: unknown) => {
      this.#running = null;
      throw error;
    });
    return this.#running;
  }

  async #prepare(published: PublishedVersion): Promise<string> {
    const { root, dataFolder } = this.#options;
    const place = join(dataFolder, "update");
    // What an earlier attempt left goes first, so that "next" holds nothing but this version.
    await rm(place, { recursive: true, force: true, maxRetries: 5 });
    const next = join(place, "next");
    await mkdir(next, { recursive: true });
    const change = await published.prepare(next);
    // The preparation takes time, so what #find has ruled out is looked up again before a restart
    // is promised.
    await refuseAtObstacle(published);
    // Not awaited, since the message below has to go out before the restart.
    void this.#restart(published, { ...change, version: published.version, root, place, database: join(dataFolder, "studio.db") });
    return `Version ${published.version} is ready. The studio restarts ${this.#options.isAtWork() ? "as soon as no chat is at work" : "now"}.`;
  }

  async #restart(published: PublishedVersion, change: VersionChange): Promise<void> {
    const { launcher, isAtWork, tell } = this.#options;
    await pause(lastWordsMs);
    while (isAtWork()) await pause(lookAgainMs);
    // That may have taken hours.
    const obstacle = await published.findObstacle().catch(reasonOf);
    // A lookup that fails gives its reason here, which then counts as an obstacle like one that
    // was found.
    if (!obstacle) {
      for (const listener of this.#restartListeners) listener();
      return launcher.changeVersion(change);
    }
    this.#running = null;
    tell(`Version ${published.version} wasn't put in place: ${obstacle}`);
  }
}

async function refuseAtObstacle({ findObstacle }: PublishedVersion): Promise<void> {
  // An empty text means that nothing is in the way.
  const obstacle = await findObstacle();
  if (obstacle) throw new Error(obstacle);
}
