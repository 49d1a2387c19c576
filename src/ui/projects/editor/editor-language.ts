/**
 * Finds the editor's language for a path by its ending, whatever the case of its letters; the
 * first pattern that fits wins, and "Makefile", fitting none, is "plaintext".
 */
const languages: readonly (readonly [endings: RegExp, language: string])[] = [
  [/\.tsx?$/i, "typescript"],
  [/\.(?:jsx|[cm]?js)$/i, "javascript"],
  [/\.json$/i, "json"],
  [/\.s?css$/i, "css"],
  [/\.(?:html|svg)$/i, "html"],
  [/\.md$/i, "markdown"],
  [/\.rs$/i, "rust"],
  [/\.py$/i, "python"],
  [/\.sql$/i, "sql"],
  [/\.ya?ml$/i, "yaml"],
  [/\.(?:sh|ps1)$/i, "shell"],
];

/** The editor's name for a file's language. */
export function languageForFilePath(filePath: string): string {
  return languages.find(([endings]) => endings.test(filePath))?.[1] ?? "plaintext";
}
