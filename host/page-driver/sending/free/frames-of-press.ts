import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { contentsOf } from "#common/net/request-contents.ts";
import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import type { PausedRequest } from "../../../browser/request-gate.ts";
import type { PageParts } from "../page-parts.ts";
import { reachesHome } from "../reaches-home.ts";
import { bodyOf } from "../request-body.ts";
import type { BegunRequest } from "../request-news.ts";
import { isAsking } from "./told-on-opening.ts";
import { ToldToFrames } from "./told-to-frames.ts";

const longestName = 60;

/** Frames that a press has brought into its page. What they send comes of that press, also while they load. */
export class FramesOfPress {
  readonly #parts: PageParts;
  readonly #told = new ToldToFrames((origin) => origin === "null" || publicSite(origin) === publicSite(this.#parts.addressOf()));
  readonly #loaderIds = new Set<string>();
  /** What they show, by frame. */
  readonly #addresses = new Map<string, string>();
  readonly #parents = new Map<string, string>();

  constructor(parts: PageParts) {
    this.#parts = parts;
  }

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession): void {
    this.#told.hear(session);
    session.on("Page.frameAttached", ({ frameId, parentFrameId }) => void this.#parents.set(frameId, parentFrameId));
    session.on("Page.frameDetached", ({ frameId, reason }) => void (reason === "remove" && this.#parents.delete(frameId)));
  }

  /** To be called for each document of a frame that is let go. */
  add({ networkId = "", frameId, request }: PausedRequest): void {
    this.#loaderIds.add(networkId);
    this.#addresses.set(frameId, request.url);
  }

  /** To be called before a press. */
  begin(): void {
    this.#told.begin();
  }

  /** To be called before anybody clicks or types in the page. */
  forget(): void {
    this.#loaderIds.clear();
    this.#addresses.clear();
  }

  haveSent(paused: PausedRequest, begun: BegunRequest | undefined): boolean {
    return this.#senderOf(paused, begun) !== undefined;
  }

  /**
   * Whether one of them only fetches what its own document names, or works for another site than that of the page, as a film, a map and an advertisement do:
   * nobody there knows the owner by it, and it passes on nothing that the page has told it. `accounts`: the sites that know him.
   */
  async workForThemselves(paused: PausedRequest, begun: BegunRequest, accounts: ReadonlySet<string>): Promise<boolean> {
    const { request } = paused;
    const page = this.#parts.addressOf();
    const from = this.#senderOf(paused, begun) ?? page;
    if (reachesHome(request.url, page)) return false;
    // A frame may also send a form by itself.
    const isNamed = paused.resourceType === "Document" ? begun.isByParser : !begun.isByScript;
    if (request.method === "GET" && isNamed) return true;
    const sent = { url: request.url, postData: bodyOf(request) };
    if ([from, request.url].map(publicSite).includes(publicSite(page)) || this.#told.mayBeIn(sent)) return false;
    const mayAct = !isAsking(request.method) || paused.resourceType === "Document";
    const isFree = !namesDeed(sent) && !(mayAct && (await this.#parts.cookies.goWith({ request, from, page, accounts })));
    // The next press ends the frame's loading, and not its film.
    if (isFree) this.#parts.free.noteOwn(request, begun.chain);
    return isFree;
  }

  /** The address of the one that sends it, or loads it into a frame of its own. */
  #senderOf({ resourceType, frameId }: PausedRequest, begun: BegunRequest | undefined): string | undefined {
    if (resourceType === "Document") return this.#addresses.get(this.#parents.get(frameId) ?? "");
    return begun && this.#loaderIds.has(begun.loaderId) ? begun.documentURL : undefined;
  }
}

function namesDeed({ url, postData }: { url: string; postData: string }): boolean {
  const contents = contentsOf(postData);
  const texts = typeof contents === "object" && contents !== null ? Object.entries(contents).flat() : [contents];
  const names = texts.filter((text) => typeof text === "string" && text.length <= longestName);
  return soundsLikeDeed(url) || names.some((name) => soundsLikeDeed(`http://page/${encodeURIComponent(String(name))}`));
}
