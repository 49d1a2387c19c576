import type { PageWindow } from "../../operations/operation-family.ts";
import { WatchedFolder } from "./watched-folder.ts";

interface Followed {
  watched: WatchedFolder;
  /** With the folder as each wrote it. */
  windows: Map<PageWindow, string>;
}

/** Which windows show which map. Folders that none shows aren't watched. */
export class Followers {
  readonly #folders = new Map<string, Followed>();

  follow(window: PageWindow, folder: string, cwd: string): void {
    if (this.#folders.get(folder)?.windows.get(window) === cwd) return;
    this.leave(window);
    const followed = this.#folders.get(folder) ?? this.#watch(folder);
    followed.windows.set(window, cwd);
  }

  leave(window: PageWindow): void {
    for (const [folder, { watched, windows }] of this.#folders) {
      if (!windows.delete(window) || windows.size > 0) continue;
      watched.close();
      this.#folders.delete(folder);
    }
  }

  close(): void {
    for (const { watched } of this.#folders.values()) watched.close();
    this.#folders.clear();
  }

  #watch(folder: string): Followed {
    const windows: Followed["windows"] = new Map();
    const watched = new WatchedFolder(folder, () => windows.forEach((cwd, window) => window.sendEvent("onAtlasChanged", { cwd })));
    const followed = { watched, windows };
    this.#folders.set(folder, followed);
    return followed;
  }
}
