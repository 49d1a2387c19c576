import type { Protocol } from "devtools-protocol";
import { isForNeighbour, isInOwnersName, type Told } from "./told-on-opening.ts";
import type { DrivenPage } from "../page-requests.ts";

/** By which sites know the owner, whoever has a page send them something. */
export class OwnersCookies {
  readonly #page: DrivenPage;

  constructor(page: DrivenPage) {
    this.#page = page;
  }

  async goWith(told: Omit<Told, "cookies" | "isInOwnersBrowser">): Promise<boolean> {
    const { cookies = [] } = (await this.#cookiesOf(told.request.url)) ?? {};
    return isInOwnersName({ ...told, cookies, isInOwnersBrowser: this.#page.isOwners ?? false });
  }

  /** See `isForNeighbour`. */
  async goToNeighbour(url: string, from: string): Promise<boolean> {
    return isForNeighbour({ url, from, cookies: (await this.#cookiesOf(url))?.cookies ?? [] });
  }

  /** Whether a site gets cookies with what another one sends there. The browser keeps all others from that. Undefined where nobody can tell. */
  async goToOthers(url: string): Promise<boolean | undefined> {
    return (await this.#cookiesOf(url))?.cookies.some(({ sameSite }) => sameSite === "None");
  }

  #cookiesOf(url: string): Promise<Protocol.Network.GetCookiesResponse | undefined> {
    return this.#page.session?.send("Network.getCookies", { urls: [url] }).catch(() => undefined) ?? Promise.resolve(undefined);
  }
}
