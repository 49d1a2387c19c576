/** Phones and haste leave apostrophes out: "joes pizza" is "Joe's Pizza". */
export function plainName(name: string): string {
  return plainly(name).replace(/['’]/g, "");
}

/** "creme" finds "Crème", and "joe's" finds what a phone has written: "Joe’s". Composed anew, most texts are as long as before. */
export function plainly(text: string): string {
  return (/[^\0-\x7f]/.test(text) ? text.normalize("NFD").replace(/\p{M}/gu, "").replace(/[‘’ʼ]/g, "'").normalize("NFC") : text).toLowerCase();
}
