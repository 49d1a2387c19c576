import { randomBytes, randomInt } from "node:crypto";
import type { MeetAnswer } from "#common/fleet/door-protocol.ts";
import { isSameSecret } from "../../vault/same-secret.ts";
import { SharedCode } from "./shared-code.ts";

const longestMs = 5 * 60_000;
const mostTries = 5;
export const codeIsOver = "This code isn't good any more. Let the studio show a new one: Settings, Devices, “Connect a device”.";

interface OpenPairing {
  secret: string;
  code: string;
  expiresAt: number;
  triesLeft: number;
  /** What devices show that have met the door and know the code. */
  proofs: string[];
}

/** Lets one more device in: whoever has the secret of the picture, or the code beneath it, has seen the owner's screen. */
export class Pairing {
  readonly #onChange: () => void;
  #open: OpenPairing | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
  }

  get open(): Readonly<OpenPairing> | null {
    return this.#open;
  }

  start(): void {
    this.stop();
    this.#open = {
      secret: randomBytes(24).toString("base64url"), code: String(randomInt(1_000_000)).padStart(6, "0"),
      expiresAt: Date.now() + longestMs, triesLeft: mostTries, proofs: [],
    };
    this.#timer = setTimeout(() => this.#end(), longestMs).unref();
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#open = null;
  }

  /** "" once somebody has guessed too often. The secret of the picture can't be guessed, so it stays good. */
  get code(): string {
    return this.#open && this.#open.triesLeft > 0 ? this.#open.code : "";
  }

  /** Tells a device whether it has the code, which counts as a try. Null while nobody is let in. */
  meet(publicKey: string, host: string): MeetAnswer | null {
    const pairing = this.#open;
    if (!pairing || !this.code) return null;
    const own = new SharedCode(pairing.code, host);
    const { door: proof, device } = own.proofs(publicKey);
    pairing.proofs.push(device);
    this.#countTry(pairing);
    return { publicKey: own.publicKey, proof };
  }

  /** Null lets the device in; else why not. Each secret is good for one device. */
  redeem(given: string): string | null {
    const pairing = this.#open;
    if (!pairing) return codeIsOver;
    const isRight = [pairing.secret, ...pairing.proofs].some((secret) => isSameSecret(given, secret)) || (this.code !== "" && isSameSecret(given.replace(/\D/g, ""), this.code));
    if (isRight) {
      this.#end();
      return null;
    }
    if (!this.code) return codeIsOver;
    this.#countTry(pairing);
    return this.code ? "This isn't the code that the studio shows." : "That was one wrong code too many. Let the studio show a new one.";
  }

  #countTry(pairing: OpenPairing): void {
    pairing.triesLeft -= 1;
    if (pairing.triesLeft === 0) this.#onChange();
  }

  #end(): void {
    this.stop();
    this.#onChange();
  }
}
