/**
 * How the pages of a server come to show what has changed in its files.
 * - "files": it answers with the files as they stand, and tells nobody.
 * - "itself": it sees each change, and brings it into the pages that are open.
 * - "modules": so it does with what is imported. Other files it hands on as they are, and it knows a page "/prices" only as "/prices.html".
 * - "request": each request runs the program anew, but nobody tells the pages.
 * - "start": it has read its files once.
 */
export type Renewal = "files" | "itself" | "modules" | "request" | "start";

const builders = [
  "vite(?: dev| serve)?", "next dev", "nuxt dev", "nuxi dev", "astro dev", "react-router dev", "ng serve", "vue-cli-service serve", "react-scripts start", "webpack serve",
  "gatsby develop",
];
const renewals: readonly [RegExp, Renewal][] = [
  [new RegExp(`^(?:${builders.join("|")})(?: -|$)`), "modules"],
  [/^(?:(?:@11ty\/)?eleventy .*--serve|live-server)\b/, "itself"],
  [/^(?:serve|http-server|python3? -m http\.server)(?: |$)/, "files"],
  [/^php -S /, "request"],
];

/** But not "2>&1". */
export const severalPrograms = /(?<!>)[;&|\n](?!>)/;

/** `command`: the script in package.json. */
export function howPagesRenew(command: string): Renewal {
  // What is started beside it may not see the changes.
  if (severalPrograms.test(command)) return "start";
  const program = command.trim().replace(/^(?:(?:npx|cross-env|\w+=\S*)\s+)*/, "").replace(/\s+/g, " ");
  return renewals.find(([words]) => words.test(program))?.[1] ?? "start";
}
