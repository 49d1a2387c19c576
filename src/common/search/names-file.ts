import { searchWords, tokenizeForSearch } from "./search-terms.ts";

/** So browsers call every picture that is pasted. */
const pastedPicture = "image.png";

/** Whether a text speaks of the file: "What did the lease say?" of "Lease Mill Lane.pdf". */
export function namesFile(text: string, fileName: string): boolean {
  if (fileName === pastedPicture) return false;
  const said = new Set(tokenizeForSearch(text));
  const words = searchWords(fileName.replace(/\.\w+$/, ""));
  const isSaid = (word: string) => tokenizeForSearch(word).every((stem) => said.has(stem));
  // A year or a short word alone may mean anything else.
  return words.some((word) => word.length > 3 && /\D/.test(word) && isSaid(word)) || (words.length > 0 && words.every(isSaid));
}
