export interface PlainCommand {
  /** Where it runs, seen from where the whole line begins; "" for there. */
  folder: string;
  /** The program first. */
  words: readonly string[];
}

/** They only start the next one. */
const starters = /^(?:sudo|env|time|exec|nohup|command|xargs|call|\w+=.*)$/;
const wordsAndEnds = /(?:"[^"]*"|'[^']*'|[^\s"'&|;()<>])+|[;&|()\n]+/g;
const takesFolder = /^(?:-C|--prefix|--cwd|--dir|--directory)$/;

/** The commands of a line, one by one. */
export function commandsIn(line: string): PlainCommand[] {
  const found: string[][] = [[]];
  for (const [word] of line.matchAll(wordsAndEnds)) {
    if (/^[;&|()\n]/.test(word)) found.push([]);
    else found.at(-1)?.push(word.replace(/^(["'])([^]*)\1$/, "$2"));
  }
  let folder = "";
  return found.flatMap((all) => {
    const words = all.slice(Math.max(0, all.findIndex((word) => !starters.test(word))));
    if (words[0] === "cd") {
      folder = `${folder}/${words[1] ?? ""}`;
      return [];
    }
    const place = words.findIndex((word) => takesFolder.test(word));
    if (place === -1) return words.length > 0 ? [{ folder, words }] : [];
    return [{ folder: `${folder}/${words[place + 1] ?? ""}`, words: words.toSpliced(place, 2) }];
  });
}

/** The scripts of package.json that a line calls by their names: "npm test", "pnpm run build". */
export function scriptsCalledBy(line: string): { folder: string; name: string }[] {
  return commandsIn(line).flatMap(({ folder, words: [program = "", ...rest] }) => {
    if (!/^(?:npm|pnpm|yarn|bun)$/.test(program)) return [];
    const [first, second] = rest.filter((word) => !word.startsWith("-"));
    const name = /^run(?:-script)?$/.test(first ?? "") ? second : first;
    return name ? [{ folder, name }] : [];
  });
}
