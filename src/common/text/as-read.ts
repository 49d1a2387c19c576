/** Cyrillic and Greek letters, each with the Latin one that it looks like. */
const lookAlikes = new Map(
  "аa еe оo рp сc уy хx іi јj ѕs ԁd һh ӏl вb кk мm нh тt αa βb εe ιi κk νv οo ρp τt υy χx".split(" ")
    .map((pair): [string, string] => [pair.charAt(0), pair.charAt(1)]),
);
/** No honest word does. Without one, a Russian or Greek text stays as it is. */
const mixesScripts = /[a-z][\u0370-\u052f]|[\u0370-\u052f][a-z]/i;

/**
 * A text as its reader takes it: a page can write "Delete" with letters that only look the same, or with characters in
 * between that nobody sees.
 */
export function asRead(text: string): string {
  if (!/[^\0-\x7f]/.test(text)) return text;
  const visible = text.normalize("NFKC").replace(/[\p{Default_Ignorable_Code_Point}\p{Mn}]+/gu, "");
  if (!mixesScripts.test(visible)) return visible;
  return visible.replace(/[\u0370-\u052f]/g, (letter) => lookAlikes.get(letter.toLowerCase()) ?? letter);
}
