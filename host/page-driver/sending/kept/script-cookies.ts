import type { Protocol } from "devtools-protocol";
import { keepNewest } from "#common/keep-newest.ts";
import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";

type Cookie = Protocol.Network.Cookie;

const mostSet = 2000;
/** What servers have set, as "name=value". */
const setByServers = new Set<string>();

/** The cookies that scripts of a page set because of a press. The browser doesn't tell of them, and sends them with whatever the page asks for next. */
export class ScriptCookies {
  readonly #tell: (cookie: Cookie) => void;
  /** Those that were there before the press. */
  #before = new Map<string, Cookie>();
  /** What was told, and nobody has let stand so far. */
  readonly #told = new Map<string, Cookie>();
  #reading: Promise<unknown> = Promise.resolve();
  #session: DevToolsSession | undefined;
  /** The page's address, or "" while it only loads: what it sets then is its own. */
  #pressedAt = "";

  /** `tell` gets each one that a press has changed. */
  constructor(tell: (cookie: Cookie) => void) {
    this.#tell = tell;
  }

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession): void {
    session.on("Network.responseReceivedExtraInfo", ({ headers }) => {
      const lines = Object.entries(headers).filter(([name]) => name.toLowerCase() === "set-cookie").flatMap(([, value]) => value.split("\n"));
      for (const line of lines) setByServers.add(line.split(";")[0]?.trim() ?? "");
      keepNewest(setByServers, mostSet);
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#pressedAt = "";
    });
  }

  /** To be called before a press. `isOfPress`: what has changed since the last one comes of that. */
  async beginPress(session: DevToolsSession, page: string, isOfPress: boolean): Promise<void> {
    const before = isOfPress ? this.#pressedAt : "";
    [this.#session, this.#pressedAt] = [session, page];
    this.#reading = this.#reading.then(async () => {
      const { cookies } = await session.send("Network.getAllCookies");
      if (before) this.#compare(cookies, before);
      const untold = cookies.filter((cookie) => !this.#told.has(idOf(cookie)));
      this.#before = new Map([...[...this.#before].filter(([id]) => this.#told.has(id)), ...untold.map((cookie) => [idOf(cookie), cookie] as const)]);
    }).catch(() => {});
    await this.#reading;
  }

  /** To be called before a request leaves. */
  async readFor(url: string): Promise<void> {
    await this.#reading;
    const known = this.#pressedAt && (await this.#session?.send("Network.getCookies", { urls: [url] }).catch(() => null));
    if (known) this.#compare(known.cookies, this.#pressedAt);
  }

  /** To be called with the names of those that were told, and that somebody has let stand. */
  letStand(names: ReadonlySet<string>): void {
    for (const [id, cookie] of this.#toldAs(names)) {
      this.#told.delete(id);
      this.#before.set(id, cookie);
    }
  }

  /** Gives what puts them as they were before the press, also once the owner works there himself. */
  wayBack(names: ReadonlySet<string>): () => Promise<void> {
    const told = this.#toldAs(names).map(([id, cookie]) => ({ id, cookie, before: this.#before.get(id) }));
    return async () => {
      for (const { id } of told) this.#told.delete(id);
      await Promise.all(told.map(({ cookie, before }) => this.#putBack(cookie, before)));
    };
  }

  /** To be called when the owner does something there himself: what changes then is his. */
  forget(): void {
    this.#told.clear();
    this.#pressedAt = "";
  }

  #toldAs(names: ReadonlySet<string>): [id: string, cookie: Cookie][] {
    return [...this.#told].filter(([, { name }]) => names.has(name));
  }

  async #putBack({ name, domain, path }: Cookie, before: Cookie | undefined): Promise<void> {
    if (!before) return void (await this.#session?.send("Network.deleteCookies", { name, domain, path }).catch(() => {}));
    const { value, secure, sameSite, expires, session } = before;
    // With a domain, it would go to all below that as well.
    const place = domain.startsWith(".") ? { domain } : { url: `http${secure ? "s" : ""}://${domain}${path}` };
    await this.#session?.send("Network.setCookie", { name, value, path, secure, ...place, ...(sameSite && { sameSite }), ...(!session && { expires }) }).catch(() => {});
  }

  #compare(cookies: readonly Cookie[], page: string): void {
    for (const cookie of cookies.filter(({ domain }) => publicSite(`http://${domain.replace(/^\./, "")}`) === publicSite(page))) {
      const before = this.#before.get(idOf(cookie));
      const isSame = before?.value === cookie.value || onlyCounts(cookie.value, before?.value);
      // Scripts can neither read nor set the others.
      if (isSame || cookie.httpOnly || setByServers.has(`${cookie.name}=${cookie.value}`)) continue;
      this.#told.set(idOf(cookie), cookie);
      this.#tell(cookie);
    }
  }
}

function idOf({ name, domain, path }: Cookie): string {
  return [name, domain, path].join("\n");
}

/** Whoever counts visits writes down with each press when that was. */
function onlyCounts(value: string, before = ""): boolean {
  const withoutNumbers = (text: string) => text.replace(/\d+/g, "0");
  const times = value.match(/\d{10,13}/g)?.map((time) => Number(time.padEnd(13, "0"))) ?? [];
  return withoutNumbers(value) === withoutNumbers(before) && times.some((time) => Math.abs(time - Date.now()) < 60_000);
}
