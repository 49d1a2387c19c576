const comments: readonly (readonly [endings: RegExp, comment: (lines: readonly string[]) => string])[] = [
  [/\.json$/i, () => "{}\n"],
  [/\.(?:md|html?|svg|vue|svelte)$/i, (lines) => `<!--\n${lines.join("\n")}\n-->\n`],
  [/\.(?:py|rb|sh|ya?ml|toml|ini)$|(?:^|\/)(?:Dockerfile|Makefile|\.[^/.]+)$/i, (lines) => lines.map((line) => `# ${line}\n`).join("")],
  [/\.sql$/i, (lines) => lines.map((line) => `-- ${line}\n`).join("")],
  [/\.(?:prisma|rs|go)$/i, (lines) => lines.map((line) => `// ${line}\n`).join("")],
];

/** How a file begins that only a plan knows as yet, in the language of its name. */
export function newFileText(relPath: string, about: readonly string[]): string {
  const comment = comments.find(([endings]) => endings.test(relPath))?.[1];
  if (comment) return comment(about);
  const block = `/*\n${about.map((line) => ` * ${line}\n`).join("")} */\n`;
  return /\.(?:[cm]?[jt]sx?)$/i.test(relPath) ? `${block}\nexport {};\n` : block;
}
