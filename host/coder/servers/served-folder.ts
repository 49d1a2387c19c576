import { setTimeout as pause } from "node:timers/promises";
import type { WhenChanged } from "../../views/loaded-parts.ts";
import { WatchedFolder, type FileChanges } from "../../atlas/changes/watched-folder.ts";
import type { DevServer } from "./dev-server.ts";
import { OwnWritings } from "./own-writings.ts";
import { servedChanges } from "./served-changes.ts";

/** By then a server has brought what is imported into its pages. */
const modulesMs = 500;
const noteText = /\.mdx?$/i;
const database = /\.(?:db3?|sqlite3?)$/i;

/** A page that the studio shows. */
export interface ServedPage {
  readonly url: string;
  /** When it was last asked for, or told its server something. */
  readonly toldAt: number;
  /** Loads it again if it still shows what has changed. `isNote`: unless the owner has written in it. */
  renew(whenChanged: WhenChanged, isNote?: boolean): Promise<void>;
  load(url: string): Promise<unknown>;
}

export interface Surroundings {
  /** The pages of a server that the studio shows. */
  findPages: (address: string) => readonly ServedPage[];
  /** Whether somebody works on the project of a folder. */
  isAtWork: (folder: string) => boolean;
}

interface Options extends Surroundings {
  folder: string;
  /** Called when the server runs what its files no longer hold. */
  onOutdated: () => void;
}

/** Has the pages of a folder's server show what changes in it, whoever has changed it. */
export class ServedFolder {
  readonly #options: Options;
  readonly #watched: WatchedFolder;
  readonly #writings = new OwnWritings();
  #server: DevServer;
  #address: string | undefined;

  constructor(server: DevServer, options: Options) {
    this.#options = options;
    this.#server = server;
    this.#watched = new WatchedFolder(options.folder, (changes) => this.#show(changes));
  }

  get server(): DevServer {
    return this.#server;
  }

  takeNext(server: DevServer): void {
    this.#server = server;
    this.#writings.noteStart();
    void server.runner.ended.then(() => this.#catchUp(server));
  }

  /** To be called when the server has come up, perhaps elsewhere than the one before. */
  showAt(address: string): void {
    const { findPages } = this.#options;
    const before = this.#address;
    this.#address = address;
    this.#catchUp(this.#server);
    for (const page of findPages(address)) void page.renew(() => this.#server.upSince);
    if (!before || new URL(before).port === new URL(address).port) return;
    for (const page of findPages(before)) {
      const { pathname, search, hash } = new URL(page.url);
      void page.load(new URL(`${pathname}${search}${hash}`, address).href);
    }
  }

  /** Ends when the pages know of all that was written before. */
  settle(): Promise<void> {
    return this.#watched.settle();
  }

  close(): void {
    this.#watched.close();
  }

  async #show(changes: FileChanges): Promise<void> {
    const { renewal } = this.#server;
    if (renewal === "itself") return;
    const address = await this.#server.address();
    if (renewal === "request" || renewal === "start") return this.#showProgram(changes, address ? this.#options.findPages(address) : []);
    if (!address) return;
    if (renewal === "files") return this.#showFiles(changes, address);
    void pause(modulesMs, undefined, { ref: false }).then(() => this.#showFiles(changes, address));
  }

  #showFiles(changes: FileChanges, address: string): void {
    const { folder, findPages } = this.#options;
    const whenChanged = servedChanges(changes, { folder, address, isAtRoot: this.#server.runner.pid === undefined });
    for (const page of findPages(address)) void page.renew(whenChanged);
  }

  #showProgram(changes: FileChanges, pages: readonly ServedPage[]): void {
    const { folder, isAtWork, onOutdated } = this.#options;
    const server = this.#server;
    if (server.upSince === 0 && !server.hasEnded) return this.#writings.noteAtStart(changes);
    const isWorking = isAtWork(folder);
    const others = this.#writings.leaveOut(changes, { askedAt: pages.map(({ toldAt }) => toldAt), isAtWork: isWorking });
    if (others.size === 0) return;
    const latest = Math.max(...others.values());
    // Into a database the app writes for whoever uses it elsewhere. Whoever works on the app may have put another in its place.
    const areNotes = [...others.keys()].every((file) => noteText.test(file) || (!isWorking && database.test(file)));
    if (areNotes || server.renewal === "request") {
      for (const page of pages) void page.renew(() => latest, areNotes);
    } else {
      server.isOutdated = true;
      onOutdated();
    }
  }

  #catchUp(server: DevServer): void {
    if (server !== this.#server || server.isOutdated || server.renewal !== "start" || !this.#writings.hasMissedChange) return;
    server.isOutdated = true;
    this.#options.onOutdated();
  }
}
