/*
 * Parses source text with the tree-sitter grammar that belongs to the file's ending. The package
 * is imported and set up at the first parse, and each grammar is read from disk when a file first
 * needs it. Both are then kept for later calls, while a parser lives for one call only.
 */
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { extname } from "node:path";
import type { Language, Parser, Tree } from "@vscode/tree-sitter-wasm";

const grammars: Readonly<Record<string, string>> = {
  ".ts": "typescript", ".mts": "typescript", ".cts": "typescript", ".tsx": "tsx", ".js": "javascript", ".mjs": "javascript", ".cjs": "javascript",
  ".jsx": "javascript", ".py": "python", ".rb": "ruby", ".go": "go", ".rs": "rust", ".java": "java", ".cs": "c-sharp", ".php": "php", ".css": "css",
  ".c": "cpp", ".h": "cpp", ".cc": "cpp", ".cpp": "cpp", ".hpp": "cpp", ".sh": "bash", ".bash": "bash", ".ps1": "powershell", ".ini": "ini",
};

const packageFiles = createRequire(import.meta.url);
const pathOf = (file: string) => packageFiles.resolve(`@vscode/tree-sitter-wasm/wasm/${file}`);

type ParserClasses = { Parser: typeof Parser; Language: typeof Language };

let classes: Promise<ParserClasses> | undefined;
/**
 * Holds promises, not finished languages: a second call that comes while a grammar still loads
 * waits for the same load.
 */
const languages = new Map<string, Promise<Language>>();

/** How a text is built; null for a language that nobody here can read. The caller deletes the tree. */
export async function parseSyntax(filePath: string, text: string): Promise<Tree | null> {
  const grammar = grammars[extname(filePath).toLowerCase()];
  if (!grammar) return null;
  classes ??= loadParser();
  const { Parser: ParserOf, Language: LanguageOf } = await classes;
  const language = languages.get(grammar) ?? readFile(pathOf(`tree-sitter-${grammar}.wasm`)).then((bytes) => LanguageOf.load(bytes));
  languages.set(grammar, language);
  const parser = new ParserOf();
  try {
    parser.setLanguage(await language);
    return parser.parse(text);
  } finally {
    // The tree doesn't need its parser any more, so this one can go even when parsing has failed.
    parser.delete();
  }
}

async function loadParser(): Promise<ParserClasses> {
  const loaded = (await import("@vscode/tree-sitter-wasm")) as unknown as ParserClasses & { default?: ParserClasses };
  // Imported from an ES module, a CommonJS package may have its exports under "default".
  const found = loaded.default ?? loaded;
  // Has to be done before a parser is made or a language loaded.
  await found.Parser.init({ locateFile: () => pathOf("tree-sitter.wasm") });
  return found;
}
