import { readFileSync } from "node:fs";
import type { Protocol } from "devtools-protocol";
import { accountFamilyOf } from "#common/net/account-family.ts";
import { isLoopbackHost, isPrivateHost } from "#common/net/private-address.ts";
import { publicSite } from "#common/net/public-site.ts";
import { isWebSearch } from "#common/net/web-search.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { writeFileAtomically } from "../../data/atomic-file.ts";

/** Of a parcel, a booking or a customer: whoever has it can often change what it stands for. */
const reference = /(?:\d[ ./-]?){9}|(?<![a-z\d])(?=[a-z]*\d)(?=\d*[a-z])[a-z\d]{6,}/i;

type AskedDocument = Pick<Protocol.Network.Request, "url" | "headers">;

/** Whom a site may take the owner for, each more than the one before. */
const acquaintances = ["nobody", "a number", "himself"] as const;
type Acquaintance = (typeof acquaintances)[number];

/**
 * The sites that can't tell the owner from anybody else: no cookie of theirs was there as the first page of them was opened, and since
 * then the agent has only looked something up. Nothing that is sent to them can change anything of his.
 */
export class StrangeSites {
  readonly #file: string | undefined;
  readonly #sites: Map<string, Acquaintance>;
  /** Where the agent has typed words. */
  readonly #addressed = new Set<string>();
  /** How often it has pressed something since it typed a number there. */
  readonly #presses = new Map<string, number>();

  /** With a file, what is known of them outlasts a restart. */
  constructor(file?: string) {
    this.#file = file;
    this.#sites = new Map(file ? Object.entries(read(file)) : []);
  }

  has(address: string): boolean {
    const site = siteOf(address);
    const isAnswering = this.#sites.get(site) === "a number" && (this.#presses.get(site) ?? Infinity) <= 1;
    return isAnswering || this.#sites.get(site) === "nobody";
  }

  /** From now on, the site may know the owner. */
  introduce(address: string): void {
    this.#note(siteOf(address), "himself");
  }

  /**
   * To be called before the agent types or presses something there that only looks something up. What a number stands for can be
   * asked about, but on the page that shows it, or together with a name, it can do more.
   */
  lookUp(address: string, { text = "", submit = false }: { text?: string | undefined; submit?: boolean | undefined }): void {
    const site = siteOf(address);
    const isNumber = reference.test(text);
    const presses = submit || !text ? 1 : 0;
    this.#presses.set(site, isNumber ? presses : (this.#presses.get(site) ?? Infinity) + presses);
    if (isNumber) this.#note(site, "a number");
    else if (text) this.#addressed.add(site);
    const isNamed = this.#addressed.has(site) && this.#sites.get(site) === "a number";
    if (isNamed) this.introduce(address);
  }

  /** To be called for each document before it is asked for. */
  async meet({ url, headers }: AskedDocument, readCookies: () => Promise<readonly { domain: string }[]>): Promise<void> {
    this.#arrive(headers["Referer"], url);
    if (isPersonal(url)) this.introduce(url);
    const site = siteOf(url);
    if (this.#sites.has(site)) return;
    const cookies = await readCookies();
    const isKnown = isPrivateHost(site) || cookies.some(({ domain }) => siteOf(domain.replace(/^\./, "")) === site);
    this.#note(site, isKnown ? "himself" : "nobody");
  }

  /** `addressOf` gives the address that the page shows. */
  hear(session: DevToolsSession, addressOf: () => string): void {
    session.on("Page.frameRequestedNavigation", ({ url }) => this.#arrive(addressOf(), url));
    session.on("Page.windowOpen", ({ url }) => this.#arrive(addressOf(), url));
    session.on("Network.requestWillBeSent", ({ type, request: { url, headers }, redirectResponse }) => {
      if (type === "Document") this.#arrive(redirectResponse?.url, url);
      if (hasSignIn(headers)) this.introduce(url);
    });
    // Some are only added on the way out.
    session.on("Network.requestWillBeSentExtraInfo", ({ headers }) => {
      if (hasSignIn(headers)) this.introduce(headers["Host"] ?? headers[":authority"] ?? "");
    });
    // A router obeys whoever is inside.
    session.on("Network.responseReceived", ({ response: { url, remoteIPAddress = "" } }) => {
      const host = remoteIPAddress.replace(/^\[|\]$/g, "");
      if (isPrivateHost(host) && !isLoopbackHost(host)) this.introduce(url);
    });
  }

  /** Another site that knows the owner may say who comes, as after a sign-in. A web search doesn't. */
  #arrive(from: string | undefined, url: string): void {
    const origin = siteOf(from ?? "");
    if (from && origin && origin !== siteOf(url) && !this.has(from) && !isWebSearch(from)) this.introduce(url);
  }

  /** Sites forget nothing. */
  #note(site: string, acquaintance: Acquaintance): void {
    const known = this.#sites.get(site);
    if (!site || (known && acquaintances.indexOf(known) >= acquaintances.indexOf(acquaintance))) return;
    this.#sites.set(site, acquaintance);
    if (!this.#file) return;
    try {
      writeFileAtomically(this.#file, JSON.stringify(Object.fromEntries(this.#sites)), 0o600);
    } catch (error) {
      console.error("[DaraVor Host] strange sites could not be saved", error);
    }
  }
}

function read(file: string): Record<string, Acquaintance> {
  try {
    return JSON.parse(readFileSync(file, "utf8")) as Record<string, Acquaintance>;
  } catch {
    return {};
  }
}

function siteOf(address: string): string {
  return accountFamilyOf(publicSite(address));
}

function hasSignIn(headers: Protocol.Network.Headers): boolean {
  return Object.keys(headers).some((name) => /^authorization$/i.test(name));
}

/** Many mails hold such addresses: who opens them needs no other sign-in. */
function isPersonal(url: string): boolean {
  const { pathname = "", search = "", hash = "" } = URL.parse(url) ?? {};
  const text = `${pathname}${search}${hash}`.replaceAll("%40", "@").replace(/%../g, " ");
  return text.includes("@") || reference.test(text);
}
