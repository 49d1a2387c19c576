const block = " {\n  \n}";

const rules: readonly (readonly [head: RegExp, completion: string, fits?: (language: string) => boolean])[] = [
  [/^try$/, " {\n  \n} catch (error) {\n  console.error(error);\n}"],
  [/^export\s+async\s+function\s+\w+\s*\([^)]*\)$/, `: Promise<void>${block}`],
  [/^export\s+const\s+[A-Z]\w*\s*:\s*React\.FC\b.*=$/, " () => {\n  return (\n    <div></div>\n  );\n};"],
  [/^const\s+\[\s*[a-z]\w*\s*,\s*set[A-Z]\w*\s*\]\s*=$/, " useState(null);"],
  [/^useEffect\s*\(\s*\(\s*\)\s*=>$/, " {\n  \n}, []);"],
  [/^if\s*\(.+\)$/, block, (language) => language !== "python"],
  [/^def\s+[a-z_]\w*\s*\([^)]*\)$/, ":\n    pass", (language) => language === "python"],
];

/** What most often follows the line as it stands before the cursor; undefined for nothing. */
export function suggestSnippetCompletion(prefix: string, language: string): string | undefined {
  const line = prefix.trim();
  if (line.length < 3) return undefined;
  return rules.find(([head, , fits]) => head.test(line) && (fits?.(language) ?? true))?.[1];
}
