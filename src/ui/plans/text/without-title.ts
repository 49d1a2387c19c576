/** It stands above the plan already. */
export function withoutTitle(markdown: string, title: string): string {
  const [, first, rest = ""] = /^\s*# +([^\n]*?)\s*(?:\n([^]*))?$/.exec(markdown) ?? [];
  return first === title ? rest : markdown;
}
