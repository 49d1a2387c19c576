import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Protocol } from "devtools-protocol";
import { writeFileAtomically } from "../data/atomic-file.ts";
import type { DevToolsSession } from "./page-session.ts";

/**
 * Keeps the owner signed in over a restart: a browser forgets its session cookies when it ends. They lie in a file
 * of the profile folder that only the owner can read, beside the browser's own file with the lasting ones.
 */
export class SessionCookies {
  readonly #browser: DevToolsSession;
  readonly #file: string;
  #stored = "";

  constructor(browser: DevToolsSession, profileFolder: string) {
    this.#browser = browser;
    this.#file = join(profileFolder, "session-cookies.json");
  }

  async restore(): Promise<void> {
    const cookies = await this.#read();
    // One by one: the browser refuses all of them for one that it no longer likes.
    const restored = cookies.map((cookie) => this.#browser.send("Storage.setCookies", { cookies: [cookie] }).catch(() => {}));
    await Promise.all(restored);
  }

  async save(): Promise<void> {
    try {
      const { cookies } = await this.#browser.send("Storage.getCookies");
      const text = JSON.stringify(cookies.filter((cookie) => cookie.session));
      if (text === this.#stored) return;
      writeFileAtomically(this.#file, text, 0o600);
      this.#stored = text;
    } catch (error) {
      console.error("[DaraVor Host] session cookies could not be saved", error);
    }
  }

  async #read(): Promise<Protocol.Network.CookieParam[]> {
    try {
      return JSON.parse(await readFile(this.#file, "utf8")) as Protocol.Network.CookieParam[];
    } catch {
      return [];
    }
  }
}
