/** Phones and haste leave apostrophes out: "joes pizza" is "Joe's Pizza". */
export function plainName(name: string): string {
  return plainly(name).replace(/['’]/g, "");
}

/** "creme" finds "Crème". Composed anew, most texts are as long as before. */
export function plainly(text: string): string {
  return (/[^\0-\x7f]/.test(text) ? text.normalize("NFD").replace(/\p{M}/gu, "").normalize("NFC") : text).toLowerCase();
}
