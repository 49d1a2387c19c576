import { createDiffieHellman, createHash, createHmac, getDiffieHellman } from "node:crypto";

/*
 * Any device in the network can say that it is one of the owner's studios, and wait for him to type the code of the real one. Whatever is made of
 * six digits alone tells them to whoever tries them all. So both sides mix them into a key exchange: each learns whether the other one knows the
 * code, and nothing else. The address is a part of that: what one door answers is worth nothing at another.
 */

const prime = getDiffieHellman("modp14").getPrime();
const size = prime.length;

/** One side of a meeting. */
export class SharedCode {
  readonly #exchange;
  readonly #host: string;
  readonly publicKey: string;

  constructor(code: string, host: string) {
    this.#host = host.toLowerCase();
    this.#exchange = createDiffieHellman(prime, generatorOf(`${code.replace(/\D/g, "")} ${this.#host}`));
    // One key in 256 begins with a zero byte, which is left out.
    this.publicKey = this.#exchange.generateKeys("hex").padStart(size * 2, "0");
  }

  /** What each side shows the other one. Throws for what is no key. */
  proofs(otherKey: string): { door: string; device: string } {
    const secret = this.#exchange.computeSecret(Buffer.from(otherKey, "hex"));
    const keys = [this.publicKey, otherKey.toLowerCase()].toSorted().join(" ");
    const prove = (side: string) => createHmac("sha256", secret).update(`${side} ${this.#host} ${keys}`).digest("hex");
    return { door: prove("door"), device: prove("device") };
  }
}

/** A square: then nothing of the text shows in the keys. */
function generatorOf(text: string): Buffer {
  const number = BigInt(`0x${createHash("shake256", { outputLength: size + 16 }).update(text).digest("hex")}`);
  const square = (number * number) % BigInt(`0x${prime.toString("hex")}`);
  return Buffer.from(square.toString(16).padStart(size * 2, "0"), "hex");
}
