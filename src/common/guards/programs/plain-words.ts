export const longestCommand = 1000;

/** In double quotes, some signs keep a meaning for one shell or another. */
const word = / *(?:(--[a-z-]+=|-[a-zA-Z])?(?:'([^']*)'|"([^"\\$`!%]*)")|([\p{L}\p{N}_@.,:=/\\^~+*-]+))(?= |$)/guy;
const unseen = /[\p{C}\p{Default_Ignorable_Code_Point}]|(?! )\p{Z}/u;

/** None where a sign could mean more than itself, or isn't what it looks like. */
export function plainWordsOf(command: string): string[] {
  if (command.length > longestCommand || unseen.test(command) || command !== command.normalize("NFKC")) return [];
  const found = [...command.matchAll(word)];
  if (found.map(([text]) => text).join("") !== command) return [];
  return found.map(([, name = "", single, double, plain]) => plain ?? name + (single ?? double));
}
