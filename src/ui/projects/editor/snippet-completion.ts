const block = " {\n  \n}";
/** What stands in round brackets, with two more pairs inside: enough for "(isOpen() && has(list()))". */
const inBrackets = String.raw`\((?:[^()]|\((?:[^()]|\([^()]*\))*\))*\)`;

const isTypeScript = (language: string) => language === "typescript";
const isScript = (language: string) => ["typescript", "javascript", "html"].includes(language);
const isPython = (language: string) => language === "python";

const rules: readonly (readonly [head: RegExp, completion: string, fits: (language: string) => boolean])[] = [
  [/^try$/, " {\n  \n} catch (error) {\n  console.error(error);\n}", isScript],
  [new RegExp(String.raw`^export\s+async\s+function\s+\w+\s*${inBrackets}$`), `: Promise<void>${block}`, isTypeScript],
  [new RegExp(String.raw`^export\s+async\s+function\s+\w+\s*${inBrackets}$`), block, isScript],
  [/^export\s+const\s+[A-Z]\w*\s*:\s*React\.FC\b.*=$/, " () => {\n  return (\n    <div></div>\n  );\n};", isTypeScript],
  [/^const\s+\[\s*[a-z]\w*\s*,\s*set[A-Z]\w*\s*\]\s*=$/, " useState(null);", isScript],
  [/^useEffect\s*\(\s*\(\s*\)\s*=>$/, " {\n  \n}, []);", isScript],
  [new RegExp(String.raw`^if\s*${inBrackets}$`), block, (language) => !isPython(language)],
  [new RegExp(String.raw`^def\s+[a-z_]\w*\s*${inBrackets}$`), ":\n    pass", isPython],
];

/** What most often follows the line as it stands before the cursor; undefined for nothing. */
export function suggestSnippetCompletion(prefix: string, language: string): string | undefined {
  const line = prefix.trim();
  if (line.length < 3) return undefined;
  return rules.find(([head, , fits]) => head.test(line) && fits(language))?.[1];
}

/** The same for a line in its file: indented as that is, and in place of the brackets that the editor has closed by itself. */
export function completeLine(line: string, cursor: number, language: string): { text: string; replacedLength: number } | undefined {
  const before = line.slice(0, cursor);
  const completion = suggestSnippetCompletion(before, language);
  const text = /\s$/.test(before) ? completion?.trimStart() : completion;
  const rest = line.slice(cursor);
  if (!text?.includes(rest.trim()) || /[^\s)\]};]/.test(rest)) return undefined;
  const indentation = /^\s*/.exec(line)?.[0] ?? "";
  return { text: text.replaceAll("\n", `\n${indentation}`), replacedLength: rest.length };
}
