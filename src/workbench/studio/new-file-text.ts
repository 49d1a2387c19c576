const noText = /\.(?:png|jpe?g|gif|webp|avif|ico|bmp|pdf|docx?|xlsx?|pptx?|woff2?|[ot]tf|mp[34]|m4a|wav|ogg|webm|mov|zip|gz|db|sqlite3?|wasm|exe)$/i;

/** Whether the owner can begin such a file by writing. */
export function holdsText(relPath: string): boolean {
  return !noText.test(relPath);
}

const eachLine = (mark: string) => (lines: readonly string[]) => lines.map((line) => `${mark} ${line}\n`).join("");
const inBlock = (lines: readonly string[]) => `/*\n${lines.map((line) => ` * ${line}\n`).join("")} */\n`;

const comments: readonly (readonly [endings: RegExp, comment: (lines: readonly string[]) => string])[] = [
  [/\.json$/i, () => "{}\n"],
  [/\.(?:md|html?|svg|xml|vue|svelte)$/i, (lines) => `<!--\n${lines.join("\n")}\n-->\n`],
  [/\.(?:py|rb|sh|ps1|ya?ml|toml|ini|conf|graphql)$|(?:^|\/)(?:Dockerfile|Makefile|\.env[^/]*|\.[^/.]+)$/i, eachLine("#")],
  [/\.sql$/i, eachLine("--")],
  [/\.(?:prisma|proto|rs|go|jsonc)$/i, eachLine("//")],
  [/\.php$/i, (lines) => `<?php\n${inBlock(lines)}`],
  [/\.[cm]?[jt]sx?$/i, (lines) => `${inBlock(lines)}\nexport {};\n`],
  [/\.(?:s?css|less|java|kts?|swift|cs|cpp|cc?|hh?)$/i, inBlock],
];

/** How a file begins that only a plan knows as yet, in the language of its name: empty where a comment would be content, as in a table. */
export function newFileText(relPath: string, about: readonly string[]): string {
  return comments.find(([endings]) => endings.test(relPath))?.[1](about) ?? "";
}
