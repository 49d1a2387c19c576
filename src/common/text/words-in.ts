/** The words and numbers of a text, in lower case. */
export function wordsIn(text: string): string[] {
  return text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
}

const groupedNumber = /(?<![\p{L}\p{N}])\d+(?:[ /-]\d+)+(?![\p{L}\p{N}])/gu;
const fewestDigits = 8;

/** The numbers of telephones and accounts, which many write in groups, each as one word. */
export function groupedNumbersIn(text: string): string[] {
  return (text.match(groupedNumber) ?? []).map((number) => number.replace(/\D/g, "")).filter((number) => number.length >= fewestDigits);
}
