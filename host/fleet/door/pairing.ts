import { createHash, randomBytes, randomInt, timingSafeEqual } from "node:crypto";
import type { MeetAnswer } from "#common/fleet/door-protocol.ts";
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
  readonly #onEnd: () => void;
  #open: OpenPairing | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor(onEnd: () => void) {
    this.#onEnd = onEnd;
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

  /** Tells a device whether it has the code, which counts as a try. Null while nobody is let in. */
  meet(publicKey: string, host: string): MeetAnswer | null {
    const pairing = this.#open;
    if (!pairing || pairing.triesLeft === 0) return null;
    pairing.triesLeft -= 1;
    const own = new SharedCode(pairing.code, host);
    const { door: proof, device } = own.proofs(publicKey);
    pairing.proofs.push(device);
    return { publicKey: own.publicKey, proof };
  }

  /** Null lets the device in; else why not. Each secret is good for one device. */
  redeem(given: string): string | null {
    const pairing = this.#open;
    if (!pairing) return codeIsOver;
    if ([pairing.secret, ...pairing.proofs].some((secret) => isSame(given, secret)) || isSame(given.replace(/\D/g, ""), pairing.code)) {
      this.#end();
      return null;
    }
    pairing.triesLeft -= 1;
    if (pairing.triesLeft > 0) return "This isn't the code that the studio shows.";
    this.#end();
    return "That was one wrong code too many. Let the studio show a new one.";
  }

  #end(): void {
    this.stop();
    this.#onEnd();
  }
}

function isSame(one: string, other: string): boolean {
  const [first, second] = [one, other].map((text) => createHash("sha256").update(text).digest()) as [Buffer, Buffer];
  return timingSafeEqual(first, second);
}
