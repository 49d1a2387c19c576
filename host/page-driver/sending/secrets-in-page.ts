import { publicSite } from "#common/net/public-site.ts";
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

  constructor(onGone: () => void) {
    this.#onGone = onGone;
  }

  get areThere(): boolean {
    return this.#secrets.length > 0;
  }

  beginTyping(secret: SecretInPage): void {
    clearTimeout(this.#ending);
    this.#ending = undefined;
    this.#typed = secret;
    this.#secrets = [...this.#secrets.filter(({ secret: { text } }) => text !== secret.text), { secret, signs: signsOf(secret.text) }];
  }

  endTyping(): void {
    this.#typed = undefined;
  }

  /** The one that a request would carry to where it doesn't belong. */
  leavingWith(sent: SentText): SecretInPage | undefined {
    return this.#secrets.find(({ secret, signs }) => !secret.mayGoTo(sent.url) && areSignsIn(sent, signs))?.secret;
  }

  /** Whether a request could tell another site the keys, one by one. `findSource` gives the address of the document that sends it. */
  async tellsKeys({ resourceType, request: { url } }: PausedRequest, findSource: () => Promise<string>): Promise<boolean> {
    if (!this.#typed || parts.has(resourceType) || !url.startsWith("http") || this.#typed.mayGoTo(url)) return false;
    return publicSite(await findSource()) !== publicSite(url);
  }

  /** To be called for what is let go: a page without further documents has signed in with it. */
  noteSent(sent: SentText): void {
    if (this.#secrets.some(({ signs }) => areSignsIn(sent, signs))) this.forgetSoon();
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
