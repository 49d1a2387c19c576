import { createHash, timingSafeEqual } from "node:crypto";

/** How long this takes tells nothing of the secret, not even its length. */
export function isSameSecret(one: string, other: string): boolean {
  const [first, second] = [one, other].map((text) => createHash("sha256").update(text).digest()) as [Buffer, Buffer];
  return timingSafeEqual(first, second);
}
