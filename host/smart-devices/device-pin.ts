import { shippedPin } from "#common/operations/smart-device-operations.ts";
import { isSameSecret } from "../vault/same-secret.ts";

const mostTries = 5;
const forgetMs = 60_000;

/** What televisions and watches in the network show that they are the owner's. Four digits would soon be guessed, so there are few tries a minute. */
export class PinLock {
  readonly #readPin: () => string;
  #failures: number[] = [];

  constructor(readPin: () => string) {
    this.#readPin = readPin;
  }

  /** Null opens. */
  check(given: string): string | null {
    // Whoever knows one studio knows this one.
    if (this.#readPin() === shippedPin) return "Choose a PIN of your own first: in the studio, Settings, Devices.";
    const now = Date.now();
    this.#failures = this.#failures.filter((time) => now - time < forgetMs);
    // All devices together: an address is soon changed.
    if (this.#failures.length >= mostTries) return "Too many wrong PINs. Try again in a minute.";
    if (isSameSecret(given.trim(), this.#readPin())) return null;
    this.#failures.push(now);
    return "This isn't the PIN that the studio shows in Settings, Devices.";
  }
}
