/** Where git's words say what to do: "-c core.pager=cat merge mint". */
export function deedAmong(words: readonly string[]): number {
  return words.findIndex((word, place) => !word.startsWith("-") && words[place - 1] !== "-c");
}
