import { perReading } from "./reading.ts";

/** So many names that begin alike bear their maker's mark. */
const fewest = 4;

/** How many names of the page begin with these words. */
const beginnings = perReading(() => {
  const names = new Set([...document.querySelectorAll("[data-testid]")].slice(0, 2000).map((element) => element.getAttribute("data-testid") ?? ""));
  const counts = new Map<string, number>();
  for (const name of names) {
    const words = wordsOf(name);
    for (let count = 1; count < words.length; count += 1) {
      const start = words.slice(0, count).join("-");
      counts.set(start, (counts.get(start) ?? 0) + 1);
    }
  }
  return counts;
});

/** What is left of "nc-sidebar-theme" where many names begin with "nc-sidebar"; as it was for no mark. */
export function withoutMark(name: string): string {
  const words = wordsOf(name);
  let marks = 0;
  while (marks < words.length - 1 && /^\p{L}/u.test(words[marks + 1] ?? "") && isMark(words.slice(0, marks + 1))) marks += 1;
  return marks > 0 ? words.slice(marks).join(" ").replace(/ (?:btn|button|icon|link)$/i, "") : name;
}

export function bearsMark(name: string): boolean {
  return isMark(wordsOf(name).slice(0, 1));
}

function isMark(start: readonly string[]): boolean {
  return (beginnings().get(start.join("-")) ?? 0) >= fewest;
}

function wordsOf(name: string): string[] {
  return name.split(/[-_]+/).filter(Boolean);
}
