/** The letters and digits alone, by which "Tea Shop", "tea_shop" and "tea-shop" are one name. */
export function nameToken(name = ""): string {
  return name.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "");
}
