/** Where git's words say what to do: "-c core.pager=cat merge mint". */
export function deedAmong(words: readonly string[]): number {
  return words.findIndex((word, place) => !word.startsWith("-") && words[place - 1] !== "-c");
}

const turnsToStash = /^(?:apply|branch|clear|drop|list|pop|show)$/;

/** "git stash", "git stash push -u": all its other words turn to what was put aside before. */
export function putsAside(words: readonly string[]): boolean {
  const place = deedAmong(words);
  return words[place] === "stash" && !words.slice(place).some((word) => turnsToStash.test(word));
}
