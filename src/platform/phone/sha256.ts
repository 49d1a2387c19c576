/**
 * Computes SHA-256 and HMAC-SHA-256 synchronously, in plain arithmetic. The constants are derived
 * once, at load, from the first 64 primes. A message is padded to whole blocks, and each block is
 * worked into the state that the one before it left; the HMAC is two such hashes, the inner one's
 * result being part of the outer one's message.
 */
const words = 64;
const blockBytes = 64;
const primes = firstPrimes(words);
const roundConstants = primes.map((prime) => fractionOf(Math.cbrt(prime)));
const initialState = primes.slice(0, 8).map((prime) => fractionOf(Math.sqrt(prime)));

/** Browsers have `crypto.subtle` only where the way to the page is encrypted, and a phone at home comes by plain http. */
export function sha256(message: Uint8Array): Uint8Array {
  // The 9 are the 0x80 byte and the 8 bytes of the length in bits: 55 bytes pad to 64, 56 already
  // to 128.
  const padded = new Uint8Array(Math.ceil((message.length + 9) / blockBytes) * blockBytes);
  padded.set(message);
  padded[message.length] = 0x80;
  const view = new DataView(padded.buffer);
  view.setBigUint64(padded.length - 8, BigInt(message.length) * 8n);
  let state = initialState;
  for (let at = 0; at < padded.length; at += blockBytes) state = addBlock(state, (index) => view.getUint32(at + 4 * index));
  const digest = new DataView(new ArrayBuffer(32));
  // The words are signed here; setUint32 writes the same 32 bits, high byte first.
  for (const [index, word] of state.entries()) digest.setUint32(4 * index, word);
  return new Uint8Array(digest.buffer);
}

export function hmacSha256(key: Uint8Array, message: Uint8Array): Uint8Array {
  const padded = new Uint8Array(blockBytes);
  // A key longer than a block wouldn't fit, so its 32-byte hash stands for it. Shorter keys keep
  // zeros behind them.
  padded.set(key.length > blockBytes ? sha256(key) : key);
  const inner = sha256(joined(padded.map((byte) => byte ^ 0x36), message));
  return sha256(joined(padded.map((byte) => byte ^ 0x5c), inner));
}

function addBlock(state: readonly number[], wordAt: (index: number) => number): number[] {
  const schedule: number[] = [];
  let [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0] = state;
  for (let round = 0; round < words; round += 1) {
    const [early = 0, late = 0] = [schedule[round - 15], schedule[round - 2]];
    const mixed = (turned(early, 7, 18) ^ (early >>> 3)) + (turned(late, 17, 19) ^ (late >>> 10)) + (schedule[round - 16] ?? 0) + (schedule[round - 7] ?? 0);
    // The first 16 words come from the block, the later ones from earlier words. `| 0` keeps each
    // sum at 32 bits.
    const word = (round < 16 ? wordAt(round) : mixed) | 0;
    schedule.push(word);
    const first = (h + turned(e, 6, 11, 25) + ((e & f) ^ (~e & g)) + (roundConstants[round] ?? 0) + word) | 0;
    const second = (turned(a, 2, 13, 22) + ((a & b) ^ (a & c) ^ (b & c))) | 0;
    [h, g, f, e, d, c, b, a] = [g, f, e, (d + first) | 0, c, b, a, (first + second) | 0];
  }
  return [a, b, c, d, e, f, g, h].map((word, index) => (word + (state[index] ?? 0)) | 0);
}

/** The word turned to the right by each of these, all of them laid over each other. */
function turned(word: number, ...steps: number[]): number {
  return steps.reduce((all, step) => all ^ ((word >>> step) | (word << (32 - step))), 0);
}

function joined(one: Uint8Array, other: Uint8Array): Uint8Array {
  const all = new Uint8Array(one.length + other.length);
  all.set(one);
  all.set(other, one.length);
  return all;
}

function fractionOf(root: number): number {
  // The first 32 bits of the fraction: the root of 2, 1.41421356…, gives 0x6a09e667. From one half
  // upwards the number turns negative, with the same bits.
  return ((root % 1) * 2 ** 32) | 0;
}

function firstPrimes(count: number): number[] {
  const found: number[] = [];
  for (let number = 2; found.length < count; number += 1) if (found.every((prime) => number % prime !== 0)) found.push(number);
  return found;
}
