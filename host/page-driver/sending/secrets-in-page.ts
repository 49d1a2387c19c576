import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { PausedRequest } from "../../browser/request-gate.ts";
import { areSignsIn, signsOf, type SentText } from "./typed-texts.ts";

/** Something from the vault that is typed into a page. */
export interface SecretInPage {
  /** What the owner calls it. */
  name: string;
  text: string;
  mayGoTo(address: string): boolean;
  /** To be called when the owner has let it go there. */
  allow(address: string): void;
}

/** Pages load them late, as for a check for humans. */
const parts = new Set<string>(["Document", "Script", "Stylesheet", "Font"]);
/** A redirect may carry it on, and some pages send more while they are left. */
const lingersMs = 30_000;

/** What stands in a page from the vault. It leaves only for where it belongs, or where the owner has let it go. */
export class SecretsInPage {
  readonly #onGone: () => void;
  #secrets: readonly { secret: SecretInPage; signs: readonly string[] }[] = [];
  #typed: SecretInPage | undefined;
  #ending: NodeJS.Timeout | undefined;
  /** The requests that have carried them. */
  readonly #carriers = new Set<string>();
  #wereTaken = false;

  constructor(onGone: () => void) {
    this.#onGone = onGone;
  }

  get areThere(): boolean {
    return this.#secrets.length > 0;
  }

  /** The site has taken what was typed last: what the page sends from now on shows what that has opened. */
  get wereTaken(): boolean {
    return this.#wereTaken;
  }

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    session.on("Network.responseReceived", ({ requestId, response: { status } }) => {
      if (this.#carriers.delete(requestId)) this.#wereTaken = status < 400;
    });
  }

  beginTyping(secret: SecretInPage): void {
    clearTimeout(this.#ending);
    this.#ending = undefined;
    this.#typed = secret;
    this.#wereTaken = false;
    this.#secrets = [...this.#secrets.filter(({ secret: { text } }) => text !== secret.text), { secret, signs: signsOf(secret.text) }];
  }

  endTyping(): void {
    this.#typed = undefined;
  }

  /** The one that a request would carry to where it doesn't belong. */
  leavingWith(sent: SentText): SecretInPage | undefined {
    return this.#secrets.find(({ secret, signs }) => !secret.mayGoTo(sent.url) && areSignsIn(sent, signs))?.secret;
  }

  /** Whether a request carries one to where it belongs. */
  goHomeWith(sent: SentText): boolean {
    return this.#secrets.some(({ secret, signs }) => secret.mayGoTo(sent.url) && areSignsIn(sent, signs));
  }

  /** Whether a request could tell another site the keys, one by one. `findSource` gives the address of the document that sends it. */
  async tellsKeys({ resourceType, request: { url } }: PausedRequest, findSource: () => Promise<string>): Promise<boolean> {
    if (!this.#typed || parts.has(resourceType) || !url.startsWith("http") || this.#typed.mayGoTo(url)) return false;
    return publicSite(await findSource()) !== publicSite(url);
  }

  /** To be called for what is let go: a page without further documents has signed in with it. */
  noteSent({ request, networkId }: PausedRequest): void {
    if (!this.#secrets.some(({ signs }) => areSignsIn(request, signs))) return;
    if (networkId) this.#carriers.add(networkId);
    this.forgetSoon();
  }

  forgetSoon(): void {
    if (this.areThere) this.#ending ??= setTimeout(() => this.forget(), lingersMs).unref();
  }

  forget(): void {
    clearTimeout(this.#ending);
    this.#ending = undefined;
    if (!this.areThere) return;
    this.#secrets = [];
    this.#onGone();
  }
}
