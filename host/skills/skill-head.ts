const head = /^\uFEFF?\s*---[ \t]*\r?\n([^]*?)\r?\n(?:---|\.\.\.)[ \t]*(?:\r?\n|$)/;
const field = /^([\w-]+)[ \t]*:[ \t]*(.*)$/;
const longestField = 500;

/** What stands between the lines of dashes at the top. Of YAML it knows what such heads use: texts, quoted or over several lines, and lists. */
export function readSkillHead(text: string): { name: string; description: string; tags: string[] } {
  const fields = new Map<string, string[]>();
  let lines: string[] = [];
  for (const line of (head.exec(text)?.[1] ?? "").split(/\r?\n/)) {
    const [, name, value = ""] = field.exec(line) ?? [];
    // What is indented, or an entry of a list, belongs to the field above.
    if (name) fields.set(name.toLowerCase(), (lines = [value]));
    else lines.push(line);
  }
  const textOf = (name: string) => asText(fields.get(name) ?? []);
  return { name: textOf("name"), description: textOf("description"), tags: asList(fields.get("tags") ?? []) };
}

function asText([first = "", ...more]: readonly string[]): string {
  const isBlock = /^[|>][+-]?\d?$/.test(first.trim());
  const text = [isBlock ? "" : first, ...more].map((line) => line.trim()).filter(Boolean).join(" ");
  return withoutQuotes(text).slice(0, longestField);
}

function asList([first = "", ...more]: readonly string[]): string[] {
  const written = more.flatMap((line) => /^\s*-\s+(.*)/.exec(line)?.[1] ?? []);
  const entries = written.length > 0 ? written : [first, ...more].join(" ").trim().replace(/^\[|\]$/g, "").split(",");
  return entries.map((entry) => withoutQuotes(entry.trim())).filter(Boolean);
}

function withoutQuotes(text: string): string {
  return text.replace(/^(["'])([^]*)\1$/, "$2").trim();
}
