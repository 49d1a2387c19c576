import type { DevToolsSession } from "../../../browser/page-session.ts";

/** What presses have written into the address of their page, which it may read as it loads anew: "#paid=771". A page that shows something else fetches that. */
export class LeftInAddress {
  #before = "";
  #hasFetched = false;
  #left = "";

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession): void {
    // The browser itself asks for a site's sign.
    session.on("Network.requestWillBeSent", ({ initiator }) => void (this.#hasFetched ||= initiator.type !== "other"));
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) [this.#before, this.#left] = ["", ""];
    });
  }

  /** To be called before each press, or when somebody has let stand what is there, with the page's address. */
  begin(address: string, isSeen = false): void {
    this.#left = isSeen ? "" : this.findIn(address);
    [this.#before, this.#hasFetched] = [address, false];
  }

  /** "" for nothing. */
  findIn(address: string): string {
    if (this.#before && !this.#hasFetched && this.#before !== address) return addedTo(this.#before, address);
    return this.#left && address.includes(this.#left) ? this.#left : "";
  }
}

/** From the first part that differs. */
function addedTo(before: string, address: string): string {
  const parts = address.split(/(?=[/?#&])/);
  const known = before.split(/(?=[/?#&])/);
  const firstNew = parts.findIndex((part, index) => part !== known[index]);
  return firstNew < 0 ? "" : parts.slice(firstNew).join("");
}
