import { normalizeRepoPath } from "#common/projects/repo-path.ts";

export interface FileMention {
  /** Seen from the project's folder. */
  path: string;
  /** "REF" for a file that is only named. */
  action: "NEW" | "MODIFY" | "DELETE" | "REF";
}

/** Names without a folder are files only when they end like one: "user.email" is code. */
const knownEnding =
  /\.(?:[cm]?[jt]sx?|jsonc?|mdx?|s?css|less|html?|svg|png|ya?ml|toml|xml|csv|sql|prisma|graphql|proto|py|rb|rs|go|java|kts?|swift|php|cs|cpp|cc?|hh?|sh|ps1|vue|svelte|astro|txt|ini|conf|lock)$/i;
const libraryName = /^(?:node|next|nuxt|vue|three|express|chart|d3)\.js$/i;
const hiddenFile = /^\.(?:env|git|npm|editorconfig|prettier|eslint|docker)[\w.-]*$/i;
const anyEnding = /[\p{L}\p{M}\w)\]]\.[a-z]\w{0,9}$/iu;
/** Folders may stand in brackets: "app/(shop)/orders/[id]/page.tsx". */
const pathCharacters = /^[\p{L}\p{M}\w@.$~+()[\]/-]+$/u;

/** Whether a text names a file of the project. */
export function isRepositoryPath(text: string): boolean {
  const path = normalizeRepoPath(text);
  if (!pathCharacters.test(path) || path.split("/").includes("..")) return false;
  const name = path.slice(path.lastIndexOf("/") + 1);
  if (hiddenFile.test(name)) return true;
  return path.includes("/") ? anyEnding.test(name) : knownEnding.test(name) && !libraryName.test(name);
}

/** A mark, a span of code, a path in the middle of a sentence, or a mere name such as "index.html", which counts beside a mark. */
const mention = /\[(new|modify|delete)\]|`([^`]+)`|(?<![\p{L}\p{M}\w/:.@$~+-])[\p{L}\p{M}\w@.$~+-]*(?:\/(?:[\p{L}\p{M}\w@.$~+-]|\[+[\w.-]+\]+|\([\w.-]+\))+)+|(?<![\p{L}\p{M}\w/:.@$~+-])[\p{L}\p{M}\w-]+(?:\.\w+)+(?![\p{L}\w/])/giu;
const joiningWords = /\b(?:and|files?)\b/gi;
const word = /[\p{L}\p{N}]/u;
const clauseEnd = /[.,;|]/;

/** The files that a line names. A mark counts for the path behind it, "[NEW] Write `a.ts`", and for a list of paths; or for the one before it, "`a.ts` [NEW]". */
export function findFileMentions(line: string): FileMention[] {
  const mentions: (FileMention & { isBare: boolean })[] = [];
  let action: FileMention["action"] = "REF";
  let isBehindMark = false;
  /** The line's first mark tells for the others. */
  let marksFollow: boolean | undefined;
  let end = 0;
  for (const found of line.matchAll(mention)) {
    const [whole, mark, code] = found;
    const between = line.slice(end, found.index).replace(joiningWords, "");
    end = found.index + whole.length;
    if (mark) {
      const marked = mark.toUpperCase() as FileMention["action"];
      const last = mentions.at(-1);
      marksFollow ??= last !== undefined && /^[\s*(|]*$/.test(between);
      if (marksFollow && last) last.action = marked;
      action = marksFollow ? "REF" : marked;
      isBehindMark = !marksFollow;
      continue;
    }
    if (word.test(between) && (!isBehindMark || clauseEnd.test(between))) action = "REF";
    const text = code ?? whole.replace(/\.+$/, "");
    if (isRepositoryPath(text)) mentions.push({ path: normalizeRepoPath(text), action, isBare: !code && !text.includes("/") });
    isBehindMark = false;
  }
  return mentions.filter(({ isBare, action: done }) => !isBare || done !== "REF").map(({ path, action: done }) => ({ path, action: done }));
}
